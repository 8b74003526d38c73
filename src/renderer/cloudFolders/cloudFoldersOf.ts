import { accountOf } from '../account/accountOf'
import { perWindow } from '../frame'
import { createCloudFolderView } from './cloudFolders'

export const cloudFoldersOf = perWindow(workbench => {
  const cloudFolders = createCloudFolderView(workbench.bridge, workbench.projects.load)
  accountOf(workbench).state.subscribe(({ config }, before) => {
    if (before.config && before.config.accountSession !== config?.accountSession) cloudFolders.forget()
  })
  return cloudFolders
})
