import { fileURLToPath } from 'node:url'

/** The application folder. Commands use it instead of the working folder, which may be anywhere. */
export const root = fileURLToPath(new URL('..', import.meta.url))
