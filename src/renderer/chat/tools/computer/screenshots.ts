/**
 * What the screen looked like after a step of an engine, by `shotId`. Held by the running window only. Nobody puts
 * anything in here before engines work on the computer.
 */
export const screenshots = new Map<string, string>()
