/** A page can't draw a path, so it is handed its pictures as data. */
import { readFile, stat } from 'node:fs/promises'

const IMAGE_MAX_BYTES = 15 * 2 ** 20

export const isPictureSize = (bytes: number): boolean => bytes > 0 && bytes <= IMAGE_MAX_BYTES

export async function hasPictureSize(path: string): Promise<boolean> {
  const found = await stat(path)
  return found.isFile() && isPictureSize(found.size)
}

export const readDataUrl = async (path: string, mimeType: string): Promise<string> =>
  `data:${mimeType};base64,${await readFile(path, 'base64')}`
