import { expect, test } from 'vitest'
import { shouldDeferLoopResume } from './resumeGate'

test.each([
  ['a protected folder, and nothing known of the person', '/home/ada/Documents/site', null, true],
  ['the question is still open', '/home/ada/Documents/site', { fullDiskAccess: { seen: false } }, true],
  ['the question was answered', '/home/ada/Documents/site', { fullDiskAccess: { seen: true } }, false],
  ['the question was dismissed', '/home/ada/Documents/site', { fullDiskAccess: { dismissed: true } }, false],
  ['any other folder', '/home/ada/site', null, false],
])(
  'a loop that was left on waits only for the question about file access: %s',
  (_, projectPath, state, defer) => {
    const label = (path: string) => (path.includes('Documents') ? 'Documents' : null)
    const answer = shouldDeferLoopResume({
      projectPath,
      permissionMomentState: state,
      protectedProjectFolderForPath: label,
    })
    expect(answer).toEqual({ defer, folder: label(projectPath) })
  },
)
