/** Where the application keeps its own files, below the home folder. */
export const OWN_FOLDER = `${process.platform === 'darwin' ? 'Library/Application Support' : '.config'}/Nuvro`
