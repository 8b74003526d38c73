/** `npm start`. Any Node.js can read this file, so one that is too old gets to say so. */
import { ensureNode } from './nodeVersion.mjs'

ensureNode()
import('./launch.mjs')
