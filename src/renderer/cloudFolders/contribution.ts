import type { Contribution } from '../frame'
import { onCloudComputerChoice } from '../projects/cloudFolderChoice'
import { CloudFolderButton } from './CloudFolderButton'
import { cloudFoldersOf } from './cloudFoldersOf'

export const contribution: Contribution = {
  topBarItems: [CloudFolderButton],

  start(workbench) {
    const { hear, showChoice } = cloudFoldersOf(workbench)
    workbench.bridge.onCloudFolderEvent(hear)
    void workbench.bridge.repeatCloudFolderProgress()
    onCloudComputerChoice(showChoice)
  },
}
