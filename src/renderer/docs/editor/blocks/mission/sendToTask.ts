/** A mission as one task for somebody to review and take up, in place of a run. */
import { createSingleFlights } from '../../../../../lib/base/async/singleFlight'
import { messageOf } from '../../../../../lib/base/errors'
import { trimmedTextOf } from '../../../../../lib/base/json/fields'
import { describeTaskStatus, taskOfMission } from '../../../../../lib/docs/blocks/missionTask'
import type { Surface } from '../../surface'
import { blockConfig, writeBlockFence } from '../blockConfig'
import { partOf, showInBlock } from '../blockDisplay'

const NOT_SENT = 'Could not send this mission to a task.'
const NOT_READ = 'The task status cannot be read right now.'

/** By block: a card that is drawn anew meanwhile has a button that works again. */
const sendings = createSingleFlights<void, HTMLElement>()
const readings = createSingleFlights<void, HTMLElement>()

export const sendMissionBlockToTask = (block: HTMLElement, surface: Surface): Promise<void> =>
  sendings(block, async () => {
    function show(state: 'Sending' | 'Sent' | 'Try again', line: string) {
      showInBlock(block, surface, 'handoff', state)
      showInBlock(block, surface, 'handoff-status', line)
      Object.assign(partOf(block, 'handoff')!, {
        disabled: state !== 'Try again',
        ariaBusy: String(state === 'Sending'),
      })
    }

    const { projectPath, bridge } = surface.host
    const prompt = trimmedTextOf(blockConfig(block).prompt)
    const earlier = taskRefOf(block)
    if (earlier) return show('Sent', `Task ${earlier} created.`)
    try {
      if (!projectPath) throw new Error('Open this document inside a project first.')
      if (!prompt) throw new Error('Type a mission first.')
      show('Sending', 'Creating one reviewable task.')
      const answer = await bridge.delegateTask(taskOfMission(projectPath, prompt))
      if (!answer.ok) throw new Error(answer.error)
      const taskRef = answer.task_id || answer.task?.id
      if (!taskRef) throw new Error('The task was created without a task reference.')
      if (!block.isConnected) return
      surface.edit(() => writeBlockFence(block, { ...blockConfig(block), taskRef }))
      show('Sent', `Task ${taskRef} created. Work has not started.`)
    } catch (error) {
      show('Try again', messageOf(error, NOT_SENT))
    }
  })

/** Says what has become of a block's task: at once, and again whenever the pointer comes to its card. */
export function showTaskStatus(block: HTMLElement, surface: Surface): void {
  const { projectPath, bridge } = surface.host
  const taskId = taskRefOf(block)
  if (!taskId || !projectPath) return
  const read = () =>
    readings(block, async () => {
      const line = await bridge.readTaskDetail({ projectPath, taskId }).then(
        ({ ok, task, error }) =>
          ok && task ? describeTaskStatus(taskId, task) : `Task ${taskId} created. ${error || NOT_READ}`,
        error => `Task ${taskId} created. ${messageOf(error, NOT_READ)}`,
      )
      showInBlock(block, surface, 'handoff-status', line)
    })
  void read()
  partOf(block, 'card')?.addEventListener('pointerenter', read)
}

const taskRefOf = (block: HTMLElement) => trimmedTextOf(blockConfig(block).taskRef)
