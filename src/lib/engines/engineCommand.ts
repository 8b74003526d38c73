/** An engine knows its own slash commands only at the very start of a message, and takes all that follows for their arguments. */
export const isEngineCommand = (message: string): boolean => /^\/[\w:-]+(?:\s|$)/.test(message)
