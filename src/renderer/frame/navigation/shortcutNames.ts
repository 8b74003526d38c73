const isMac = /Mac/.test(navigator.platform)

/** As it is printed on the person's keyboard. */
export const shortcut = (key: string): string => (isMac ? `⌘${key}` : `Ctrl+${key}`)
