import { addressOf, get, post, type Answer } from "./api.js"

// A page shows the picture that it once got from an address, whatever has become of the file. So the addresses change.
let round = 0
export const forgetPictures = (): void => void (round += 1)
export const pictureAddress = (path: string): string => addressOf("/api/media", { path, ...(round ? { round } : {}) })

export const listPictures = (): Promise<Answer<{ pictures: string[] }>> => get("/api/media/list")

export const addPicture = (name: string, data: string): Promise<Answer<{ path: string }>> => post("/api/media/add", { name, data })
