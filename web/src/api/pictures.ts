import { addressOf, get, post, type Answer } from "./api.js"

// A page shows the picture that it once got from an address, whatever has become of the file. So the addresses change. The preview
// gives its pictures the same ones, letter by letter, and both show one copy.
let round = 0
export const forgetPictures = (): void => void (round += 1)
export const roundOfPictures = (): { round?: number } => (round ? { round } : {})
export const pictureAddress = (path: string): string => addressOf("/api/media", { ...roundOfPictures(), path }).replaceAll("%2F", "/")

export const listPictures = (): Promise<Answer<{ pictures: string[] }>> => get("/api/media/list")

export const addPicture = (name: string, data: string): Promise<Answer<{ path: string }>> => post("/api/media/add", { name, data })
