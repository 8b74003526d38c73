/** `npm start`. Any version of Node.js can read this file, so that one that is too old can report it. */
import { ensureNode } from './nodeVersion.mjs'

ensureNode()
import('./launch.mjs')
