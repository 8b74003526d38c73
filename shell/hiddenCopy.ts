/** A copy of the application that an agent or a test started. The person must not see or hear anything of it. */
export const isHiddenCopy = (): boolean => process.env.TARQUEN_BACKGROUND_WINDOW === '1'
