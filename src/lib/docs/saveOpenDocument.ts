/** The name under which a page offers the main process a function that saves its open document. */
export const SAVE_OPEN_DOCUMENT = 'tarquenSaveOpenDocument'
