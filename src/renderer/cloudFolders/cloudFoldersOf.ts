import { perWindow } from '../frame'
import { createCloudFolderView } from './cloudFolders'

export const cloudFoldersOf = perWindow(({ bridge, projects }) =>
  createCloudFolderView(bridge, projects.load),
)
