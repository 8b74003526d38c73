/** What a person does with a task on the board. */
import { taskProofState } from '../../../lib/tasks/taskProof'
import type { TaskBoardLane, TaskProjectionTask, TaskReviewChatContract } from '../../../types'
import type { BoardNeeds, TaskBoard } from './board'
import { boardItems, isFreshTicket, type TaskBoardItem } from './boardState'
import { normalized, taskOwner } from './lanes'
import { getItDoneMessage } from './prompts'
import { canActOn, granted, type Operation, runRowOperation } from './rowOperation'
import type { SendToTaskChat } from './taskChats'

const actor = 'human'
const WITHOUT_AUTO_ACCEPT = { skipAutoAccept: true }
const TAKEN = new Set(['claimed', 'doing', 'in-progress', 'active', 'working'])
/** Each stop is a process, and a lane can hold thousands of tasks. */
const STOPS_AT_ONCE = 8

export interface ActionNeeds extends Omit<BoardNeeds, 'projects'> {
  board: TaskBoard
  sendToChat: SendToTaskChat
}

export type TaskActions = ReturnType<typeof createTaskActions>

export function createTaskActions({ bridge, board, policy, sendToChat, onProjectChanged, now }: ActionNeeds) {
  const { dispatch, log, showError, takeProjection, refreshAfter } = board
  const run = (item: TaskBoardItem, operation: Operation) => runRowOperation(board, item, operation)

  /** The next proof needs a review of its own. */
  function endReview({ key }: TaskBoardItem): void {
    dispatch({ type: 'ticketDropped', key })
    dispatch({ type: 'reviewErrorCleared', key })
  }

  async function finishTaskFromBoard(item: TaskBoardItem, proofText: string): Promise<void> {
    if (!canActOn(board, item)) return
    const { id: projectId, path } = item.project
    const proof = proofText.trim()
    const { ok, reason } = taskProofState(proof)
    if (!ok) {
      log('task_finish_blocked', { reason }, item)
      return showError(`Meaningful proof required: ${reason}.`)
    }
    await run(item, {
      progress: ref => `Moving ${ref} to review`,
      failure: 'Could not finish the task. Try again.',
      event: 'task_finish',
      async work(address, ref) {
        log('task_finish_started', {}, item)
        const { projection } = await granted(bridge.finishTask({ ...address, proof, actor }))
        onProjectChanged(projectId)
        takeProjection(projectId, projection)
        await refreshAfter(projectId, 'Task finished', WITHOUT_AUTO_ACCEPT)
        const notice = await board.autoAcceptCertifiedTasks([path])
        if (notice?.accepted) await refreshAfter(projectId, 'Task finished', WITHOUT_AUTO_ACCEPT)
        return { outcome: `Updated ${ref}` }
      },
    })
  }

  async function reviewTaskFromBoard(item: TaskBoardItem, reward: number, proofText: string): Promise<void> {
    if (!canActOn(board, item)) return
    const { key, project, task, lane } = item
    const proof = proofText.trim()
    const { ok, reason } = taskProofState(proof)
    if (!ok) {
      log('task_review_blocked', { reason, reward }, item)
      return showError(`Meaningful proof required: ${reason}.`)
    }
    if (
      reward > 0 &&
      lane === 'validate' &&
      !isFreshTicket(board.state.getState().tickets[key], task, now())
    ) {
      const message = 'Start a fresh verification chat before accepting proof for XP.'
      log('task_review_blocked', { reason: 'fresh_verification_chat_required', reward }, item)
      dispatch({ type: 'reviewFailed', key, message })
      return showError(message)
    }
    await run(item, {
      progress: ref => `Reviewing ${ref}`,
      failure: 'Could not review the task. Try again.',
      event: 'task_review',
      fields: { reward },
      async work(address, ref) {
        log('task_review_started', { reward }, item)
        const { projection } = await granted(bridge.reviewTask({ ...address, reward, proof, actor }))
        onProjectChanged(project.id)
        takeProjection(project.id, projection)
        await refreshAfter(project.id, 'Proof accepted')
        endReview(item)
        return { outcome: `Accepted proof ${ref}` }
      },
    })
  }

  async function reviseTaskFromBoard(item: TaskBoardItem, noteText: string): Promise<void> {
    if (!canActOn(board, item)) return
    const { key, project } = item
    const note = noteText.trim()
    if (!note) {
      log('task_revise_blocked', { reason: 'note_required' }, item)
      return showError('Revision note required before sending work back.')
    }
    await run(item, {
      progress: ref => `Revising ${ref}`,
      failure: 'Could not revise the task. Try again.',
      event: 'task_revise',
      async work(address, ref) {
        const { projection } = await granted(bridge.reviseTask({ ...address, note, actor }))
        dispatch({ type: 'revisionNoteChanged', key, note: '' })
        onProjectChanged(project.id)
        takeProjection(project.id, projection)
        await refreshAfter(project.id, 'Work sent back')
        endReview(item)
        return { outcome: `Revised ${ref}` }
      },
    })
  }

  /** Accepts a task in review, and hands in any other. */
  async function completeTaskFromBoard(item: TaskBoardItem, proof: string): Promise<void> {
    if (!canActOn(board, item)) return
    const { ok, reason } = taskProofState(proof)
    if (!ok) {
      log('task_complete_blocked', { reason }, item)
      return showError(`Meaningful proof required before changing task state: ${reason}.`)
    }
    const isAccept = item.lane === 'validate'
    log(isAccept ? 'accept_proof_clicked' : 'task_complete_clicked', { proofProvided: true }, item)
    await (isAccept ? reviewTaskFromBoard(item, 1, proof) : finishTaskFromBoard(item, proof))
  }

  async function startReviewChatFromBoard(item: TaskBoardItem) {
    const { key, project } = item
    let started = undefined as { contract: TaskReviewChatContract; task?: TaskProjectionTask } | undefined
    await run(item, {
      progress: ref => `Starting review chat ${ref}`,
      failure: 'Could not start the task review chat. Try again.',
      onFailure: message => dispatch({ type: 'reviewFailed', key, message }),
      async work(address, ref) {
        dispatch({ type: 'reviewErrorCleared', key })
        const { contract, task, version } = await granted(
          bridge.startTaskReviewChat({ ...address, actor: 'codex-review' }),
        )
        if (!contract?.codex_prompt)
          throw new Error('Task review chat did not return a fresh verification contract.')
        if (task) dispatch({ type: 'taskReceived', key, task })
        const taskVersion = task?.current_version ?? version ?? item.task.current_version ?? null
        dispatch({
          type: 'reviewReady',
          key,
          ticket: { createdAt: now(), schema: contract.schema ?? null, taskVersion },
        })
        const error = await refreshAfter(project.id, 'Review chat started')
        if (error) log('review_chat_refresh_failed', { result: 'warning', error }, item)
        log('review_chat_contract_created', { result: 'ok', version: version ?? null }, item)
        started = { contract, task }
        return { outcome: `Review chat ready ${ref}` }
      },
    })
    return started
  }

  async function continueTaskFromBoard(item: TaskBoardItem): Promise<void> {
    await run(item, {
      progress: ref => `Continuing work from ${ref}`,
      failure: 'Could not continue the task. Try again.',
      event: 'continue_work',
      async work(address, ref) {
        log('continue_work_started', {}, item)
        const { next_task_id, created } = await granted(
          bridge.continueTaskWork({ ...address, actor: 'codex' }),
        )
        onProjectChanged(item.project.id)
        await refreshAfter(item.project.id, 'Work continued')
        return {
          outcome: next_task_id ? `Next task ready ${next_task_id}` : `Continued ${ref}`,
          fields: { nextTaskId: next_task_id ?? null, created: Boolean(created) },
        }
      },
    })
  }

  async function getItDoneFromBoard(item: TaskBoardItem): Promise<void> {
    // The name of an actor has no blanks.
    const owner = (taskOwner(item.task) || policy.getState().driver.toLowerCase()).replace(/[^\w.-]+/g, '-')
    await run(item, {
      progress: ref => `Starting ${ref}`,
      failure: 'Could not start the task. Try again.',
      event: 'get_it_done',
      async work(address, ref) {
        log('get_it_done_started', { owner }, item)
        let { task } = item
        if (!TAKEN.has(normalized(task.status))) {
          const claim = await granted(
            bridge.claimTask({ ...address, owner }),
            'Could not claim the task. Try again.',
          )
          takeProjection(item.project.id, claim.projection)
          task = claim.task ?? task
        }
        const note = `Get it done: ${owner} should run this task now and return proof for Review.`
        // The chat says the same, so it may fail.
        await bridge.noteTask({ ...address, taskId: task.id, actor: owner, note }).catch(() => {})
        await sendToChat({ ...item, task }, getItDoneMessage(owner), 'get_it_done', owner)
        await refreshAfter(item.project.id, 'Task started', WITHOUT_AUTO_ACCEPT)
        return { outcome: `Sent ${ref} to ${owner}`, fields: { owner } }
      },
    })
  }

  /** The task's state decides which request the tool takes; one is enough. */
  const deferToNextCycle = (item: TaskBoardItem): Promise<void> =>
    run(item, {
      progress: ref => `Deferring ${ref}`,
      failure: 'Could not defer the task. Try again.',
      event: 'next_cycle',
      async work(address, ref) {
        log('next_cycle_started', {}, item)
        const note = `Next cycle: deferred from Tasks on ${new Date(now()).toISOString()}. Move this out of today's flow until it becomes the next useful move.`
        const requests = [
          () => (item.lane === 'validate' ? bridge.reviseTask({ ...address, note, actor }) : undefined),
          () => bridge.backlogTask({ ...address, reason: note, actor }),
          () => bridge.noteTask({ ...address, note, actor }),
        ]
        let isDeferred = false
        let lastError = ''
        for (const request of requests) {
          const answer = await request()
          if (answer?.ok) takeProjection(item.project.id, answer.projection)
          else lastError = answer?.error || lastError
          isDeferred ||= Boolean(answer?.ok)
        }
        if (!isDeferred) throw new Error(lastError)
        await refreshAfter(item.project.id, 'Task deferred', WITHOUT_AUTO_ACCEPT)
        return { outcome: `Next cycle ${ref}` }
      },
    })

  /**
   * Stops those of the asked tasks that are still in the lane. They leave the board at once; if one can't be stopped,
   * the refresh brings it back.
   */
  async function clearTaskLane(lane: TaskBoardLane, asked: readonly TaskBoardItem[]): Promise<void> {
    const waiting = boardItems(board.state.getState()).filter(
      item => item.lane === lane && asked.some(({ key }) => key === item.key),
    )
    if (waiting.length === 0) return
    log('plan_clear_confirmed', { lane, count: waiting.length })
    const removedByProject = new Map<string, Set<string>>()
    for (const { project, task } of waiting)
      removedByProject.set(project.id, (removedByProject.get(project.id) ?? new Set<string>()).add(task.id))
    dispatch({ type: 'tasksCleared', removedByProject })

    const stop = (item: TaskBoardItem) =>
      run(item, {
        progress: ref => `Clearing ${ref}`,
        failure: 'clear failed',
        isQuiet: true,
        async work(address, ref) {
          const { projection } = await granted(
            bridge.stopTask({ ...address, note: 'Cleared from Plan.', actor }),
          )
          takeProjection(item.project.id, projection)
          // The projection still has tasks to be stopped later.
          dispatch({ type: 'tasksCleared', removedByProject })
          return { outcome: `Cleared ${ref}` }
        },
      })
    while (waiting.length > 0) await Promise.all(waiting.splice(0, STOPS_AT_ONCE).map(stop))
    void board.refreshTaskBoard(WITHOUT_AUTO_ACCEPT)
  }

  return {
    finishTaskFromBoard,
    reviewTaskFromBoard,
    reviseTaskFromBoard,
    completeTaskFromBoard,
    startReviewChatFromBoard,
    continueTaskFromBoard,
    getItDoneFromBoard,
    deferToNextCycle,
    clearTaskLane,
  }
}
