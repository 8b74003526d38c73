/** Everybody meets the command-line tool before they have it, so its absence is told in words. */
export const CLI_MISSING = 'The Nuvro CLI is not installed. Add it in Settings, under Computer.'

/** `error`: why the tool couldn't be started. */
export const isCliMissing = (error: string): boolean => /^spawn \S*nuvro\S* ENOENT$/.test(error)
