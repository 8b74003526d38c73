import { createStore } from 'zustand/vanilla'

/** Counts the turns that were written into the log of a teammate or a feature, for whoever shows those logs. */
export const loggedTurns = createStore(() => 0)
