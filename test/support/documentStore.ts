import { createMarkdownStore } from '../../src/lib/docs/versions/markdownStore'
import { temporaryFolder } from './temporaryFolder'

/** Documents may be saved anywhere. */
export const documentStore = () =>
  createMarkdownStore({ storeRoot: temporaryFolder(), isWritable: async () => true })
