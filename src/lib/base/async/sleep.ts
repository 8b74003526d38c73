/** For code that pages run, which have no `node:timers/promises`. */
export const sleep = (ms: number): Promise<void> => new Promise(resolve => setTimeout(resolve, ms))
