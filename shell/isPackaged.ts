/** Set only by the development build. If it isn't defined, this is the build that people run. */
declare const __DEVELOPMENT__: boolean | undefined

export const isPackaged = typeof __DEVELOPMENT__ === 'undefined' || !__DEVELOPMENT__
