/** A project, a window that asks about its tasks, and everything behind it: real files and the tool's stand-in. */
import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { vi } from 'vitest'
import { tasksFeature } from '../../src/features/tasks/tasks'
import { createFileQueue } from '../../src/lib/base/files/fileQueue'
import { createProjectPaths } from '../../src/lib/projects/projectPaths'
import {
  emptyTaskProjection,
  taskProjectionPath,
  writeTaskProjection,
} from '../../src/lib/tasks/projection/taskProjection'
import { createHeldTasks } from '../../src/lib/tasks/requests/heldTasks'
import { createTaskCommand } from '../../src/lib/tasks/taskCommand'
import { taskDiscoveryRoots } from '../../src/lib/tasks/taskDiscoveryRoots'
import type { TaskProjection, TaskProjectionTask } from '../../src/types'
import { writeTree } from './cloudFolders/trees'
import { fakeBridge } from './fakeIpc'
import { nuvroCliAtWork } from './nuvroCliAtWork'
import { temporaryFolder } from './temporaryFolder'

export function tasksAtWork({ loginName = 'robin' } = {}) {
  const home = temporaryFolder()
  const projectPath = join(home, 'garden')
  mkdirSync(projectPath)
  const { bridge, tarquen } = fakeBridge()
  const { tool, nuvroCli, runProcessCapture } = nuvroCliAtWork(home)
  const discoveryRoots = taskDiscoveryRoots(home)
  const { safeProjectPathAsync, safeTaskProjectPathAsync } = createProjectPaths({
    readProjectsAsync: async () => [
      { id: 'garden', kind: 'local', name: 'garden', path: projectPath, addedAt: 1 },
    ],
    neighbours: { tasks: { taskDiscoveryRoots: () => discoveryRoots } },
  })
  const runs = vi.fn(runProcessCapture)
  const runNuvroTaskCommand = createTaskCommand({
    nuvroCli,
    runProcessCapture: runs,
    safeTaskProjectPathAsync,
  })
  const { queueFileOperation } = createFileQueue()
  const heldTasks = createHeldTasks(join(home, 'held.json'), queueFileOperation, runNuvroTaskCommand)
  tasksFeature({ bridge, loginName, runNuvroTaskCommand, safeProjectPathAsync, discoveryRoots, heldTasks })

  return {
    tarquen,
    home,
    projectPath,
    tool,
    runs,
    /** Lets every later run time out at once. `runs` still shows the limits asked for. */
    hurry: () =>
      runs.mockImplementation((command, args, options) =>
        runProcessCapture(command, args, { ...options, timeoutMs: 1 }),
      ),
    /** The arguments after `nuvro task` of every run so far. */
    commands: () => tool.calls().map(({ args }) => args.slice(1)),
    /** Files below the home folder; the project is `garden`. */
    write: (files: Record<string, string>) => writeTree(home, files),
    giveTasks(
      tasks: unknown[],
      { folder = 'garden', ...more }: { folder?: string; [field: string]: unknown } = {},
    ) {
      const root = join(home, folder)
      mkdirSync(root, { recursive: true })
      writeTaskProjection(root, { ...emptyTaskProjection(root, 1), ...more, tasks } as TaskProjection)
    },
    storedTasks: (folder = 'garden'): TaskProjectionTask[] =>
      JSON.parse(readFileSync(taskProjectionPath(join(home, folder)), 'utf8')).tasks,
  }
}
