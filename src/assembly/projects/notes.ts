import { projectNotesFeature } from '../../features/docs/projectNotes'
import type { Areas } from '..'

export function assembleProjectNotes({ launch, projects, security }: Areas): void {
  projectNotesFeature({
    bridge: security.bridge,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    isPathReadableAsync: security.fileAccess.isPathReadableAsync,
    queueFileOperation: launch.files.queueFileOperation,
  })
}
