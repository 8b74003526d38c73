import { createStore } from 'zustand/vanilla'
import { perWindow } from '../frame'

/** How often the board has changed each project's tasks, by project id. What shows them elsewhere reads them again. */
export const taskChangesOf = perWindow(() => createStore<Record<string, number>>(() => ({})))
