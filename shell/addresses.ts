/** The addresses that only the application's own browser knows. Pages may import this file. */

/** The application's page and its parts. */
export const APPLICATION_ORIGIN = 'http://app.localhost'

/** Where a window's own page begins. From there to the application's page the browser needs no second process. */
export const EMPTY_PAGE = `${APPLICATION_ORIGIN}/empty`

/** What a window consists of before its page is there. */
export const SHELL_ORIGIN = 'http://shell.localhost'

/**
 * Pictures on disk, by their path. No server stands here: the shell answers the application's pages alone, and being
 * of another origin the pictures can be shown but not read.
 */
export const PICTURE_ORIGIN = 'http://picture.localhost'
