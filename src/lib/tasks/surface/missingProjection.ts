/** The error for a project without a file of tasks. It gets one with its first task, so nothing is wrong. */
export const MISSING_PROJECTION = 'missing projection'
