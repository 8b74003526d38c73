/** The addresses that only the application's own browser knows. Pages may import this file. */

/** The origin of the application's page and its parts. */
export const APPLICATION_ORIGIN = 'http://app.localhost'

/** Where a window's own page begins. From there to the application's page the browser needs no second process. */
export const EMPTY_PAGE = `${APPLICATION_ORIGIN}/empty`

/** The origin of the files that make up a window before its page is there. */
export const SHELL_ORIGIN = 'http://shell.localhost'

/**
 * The origin of pictures on disk, by their path. No server stands here: the shell answers the application's pages
 * alone. As the origin is another one, pages can show the pictures but not read them.
 */
export const PICTURE_ORIGIN = 'http://picture.localhost'
