/**
 * Passes the calls of an engine or a person to the window that shows the app pane. A pane belongs to one chat in one
 * window, and its calls run one after another. An engine's click needs the person's approval, unless it only navigates.
 */
import { randomUUID } from 'node:crypto'
import * as z from 'zod/mini'
import type { PaneRequest, PaneResult } from '../../../types'
import { answerOrRefuse, refuse } from '../../base/answers'
import { createKeyedQueue } from '../../base/async/keyedQueue'
import { recordOf, textOf } from '../../base/json/fields'
import { agentClickBlock } from '../../browser/agent/clickGate'
import type { AskPerson } from '../../security/engineQuestions'
import { movesAbout, pressQuestion } from './pressGate'

const PANE_ID = /^[\da-f-]{36}$/i
const REPLY_TIMEOUT_MS = 6000
const DETACHED = 'This app pane is no longer attached to this chat.'

const app = z.optional(z.string().check(z.maxLength(200)))
const ref = z.string().check(z.minLength(1), z.maxLength(200))
const Operation = z.discriminatedUnion('action', [
  z.object({ action: z.enum(['open', 'read']), app }),
  z.object({ action: z.literal('click'), app, ref }),
  z.object({ action: z.literal('fill'), app, ref, text: z.string().check(z.maxLength(10_000)) }),
  z.object({ action: z.literal('scroll'), app, direction: z.enum(['up', 'down']) }),
])

export interface PaneWindow {
  id: number
  /** Throws if the window has closed. */
  send(request: PaneRequest): void
}

interface Binding {
  window: PaneWindow
  pane: string
  threadId: string
  /** By request id. */
  waiting: Map<string, (result: PaneResult) => void>
}

/** A chat's engine, or a person who has typed a command in a window. The chat or window must be the pane's. */
export type PaneCaller = { threadId: string; askPerson: AskPerson } | { windowId: number }

export type AppPaneBroker = ReturnType<typeof createAppPaneBroker>

export function createAppPaneBroker({ ownerOf }: { ownerOf(threadId: string): number | undefined }) {
  /** By window id. */
  const bindings = new Map<number, Binding>()
  const bindingOf = (pane: string) => [...bindings.values()].find(binding => binding.pane === pane)
  const inTurn = createKeyedQueue<Binding>()

  function unbind(windowId: number): void {
    for (const finish of bindings.get(windowId)?.waiting.values() ?? [])
      finish(refuse('The conversation changed. Open the app beside the current chat.'))
    bindings.delete(windowId)
  }

  /** With null, only ends the window's binding. */
  function bind(window: PaneWindow, scope: unknown): boolean {
    unbind(window.id)
    if (scope === null) return true
    const pane = textOf(recordOf(scope).pane)
    const threadId = textOf(recordOf(scope).threadId)
    if (!threadId || !PANE_ID.test(pane) || bindingOf(pane)) return false
    bindings.set(window.id, { window, pane, threadId, waiting: new Map() })
    return true
  }

  async function call(args: unknown, caller: PaneCaller): Promise<PaneResult> {
    const pane = textOf(recordOf(args).pane)
    const binding = bindingOf(pane)
    if (!binding) return refuse(DETACHED)
    return inTurn(binding, () => answerOrRefuse(() => operate(bindingOf(pane), args, caller)))
  }

  async function operate(
    binding: Binding | undefined,
    args: unknown,
    caller: PaneCaller,
  ): Promise<PaneResult> {
    if (!binding) return refuse(DETACHED)
    const { threadId, window } = binding
    const isItsOwn = 'windowId' in caller ? caller.windowId === window.id : caller.threadId === threadId
    if (!isItsOwn) return refuse(DETACHED)
    if ((ownerOf(threadId) ?? window.id) !== window.id)
      return refuse('This conversation is being edited in another window.')
    const { data: operation } = Operation.safeParse(args)
    if (!operation) return refuse('Invalid app control.')
    return operation.action === 'click' ? click(binding, operation.ref, caller) : ask(binding, operation)
  }

  async function click(binding: Binding, wanted: string, caller: PaneCaller): Promise<PaneResult> {
    const described = await ask(binding, { action: 'describe', ref: wanted })
    const { ok, control, ref, signature } = described
    if (!ok) return described
    if (!control) return refuse('Read the controls again.')
    const refusal = 'windowId' in caller && agentClickBlock(control)
    if (refusal) return refuse(refusal)
    if ('askPerson' in caller && !movesAbout(control)) await caller.askPerson(pressQuestion(described))
    if (bindingOf(binding.pane) !== binding) return refuse('The pane changed. Read it again.')
    // With `signature`, the window clicks only if the control hasn't changed since the gate checked it.
    return ask(binding, { action: 'click', ref, signature })
  }

  return {
    bind,
    unbind,
    call,
    /** Ignored unless it comes in time and from the window that was asked. */
    reply(windowId: number, id: string, result: PaneResult | undefined): void {
      bindings.get(windowId)?.waiting.get(id)?.(result ?? refuse('No app result.'))
    },
  }
}

const ask = ({ window, pane, waiting }: Binding, request: Omit<PaneRequest, 'id' | 'pane'>) =>
  new Promise<PaneResult>(resolve => {
    const id = randomUUID()
    const timer = setTimeout(
      finish,
      REPLY_TIMEOUT_MS,
      refuse('The app did not respond. Read the pane again.'),
    )
    function finish(result: PaneResult): void {
      clearTimeout(timer)
      waiting.delete(id)
      resolve(result)
    }
    waiting.set(id, finish)
    try {
      window.send({ id, pane, ...request })
    } catch {
      finish(refuse('The app window closed.'))
    }
  })
