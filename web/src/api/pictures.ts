import { addressOf, get, post, type Answer } from "./api.js"

export const pictureAddress = (path: string): string => addressOf("/api/media", { path })

export const listPictures = (): Promise<Answer<{ pictures: string[] }>> => get("/api/media/list")

export const addPicture = (name: string, data: string): Promise<Answer<{ path: string }>> => post("/api/media/add", { name, data })
