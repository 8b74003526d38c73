/** A project's tasks, which the product's command-line tool keeps. */
import { join } from 'node:path'
import { reviewInboxFeature } from '../../features/tasks/reviewInbox'
import { tasksFeature } from '../../features/tasks/tasks'
import { taskTelemetryFeature } from '../../features/tasks/taskTelemetry'
import { tarquenDir } from '../../lib/application/dataFolder'
import { createHeldTasks } from '../../lib/tasks/requests/heldTasks'
import { createTaskCommand, type RunNuvroTaskCommand } from '../../lib/tasks/taskCommand'
import { taskDiscoveryRoots } from '../../lib/tasks/taskDiscoveryRoots'
import type { Areas } from '..'

export interface TasksArea extends ReturnType<typeof tasksFeature> {
  runNuvroTaskCommand: RunNuvroTaskCommand
}

export function assembleTasks({ application, launch, productCli, projects, security }: Areas): TasksArea {
  const { bridge, isTrustedSender } = security
  const { nuvroCli } = productCli

  const runNuvroTaskCommand = createTaskCommand({
    nuvroCli,
    runProcessCapture: application.runProcessCapture,
    safeTaskProjectPathAsync: projects.safeTaskProjectPathAsync,
  })
  const capture = tasksFeature({
    bridge,
    loginName: launch.env.USER,
    runNuvroTaskCommand,
    safeProjectPathAsync: projects.safeProjectPathAsync,
    discoveryRoots: taskDiscoveryRoots(launch.home),
    heldTasks: createHeldTasks(
      join(tarquenDir(launch.home), 'held-tasks.json'),
      launch.files.queueFileOperation,
      runNuvroTaskCommand,
    ),
  })
  taskTelemetryFeature({
    bridge,
    isTrustedSender,
    logTelemetry: launch.telemetry.logTelemetry,
    nuvroCliSource: nuvroCli.nuvroCliSource,
  })
  reviewInboxFeature({ bridge, safeProjectPathAsync: projects.safeProjectPathAsync })
  return { ...capture, runNuvroTaskCommand }
}
