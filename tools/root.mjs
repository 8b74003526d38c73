import { fileURLToPath } from 'node:url'

/** The application folder. Commands use it instead of the working folder, which belongs to the person. */
export const root = fileURLToPath(new URL('..', import.meta.url))
