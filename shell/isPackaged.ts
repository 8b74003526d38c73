/** Set by the development build. A build that doesn't know it is the one that people run. */
declare const __DEVELOPMENT__: boolean | undefined

export const isPackaged = typeof __DEVELOPMENT__ === 'undefined' || !__DEVELOPMENT__
