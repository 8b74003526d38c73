/**
 * Breadcrumbs from a project's own files for a message that asks for a fix or about loops, so that the engine starts
 * oriented. Each says why it is there. Whatever can't be read is left out.
 */
import { StringDecoder } from 'node:string_decoder'
import type { ContextPack, ContextPackItem } from '../../../types'
import type { Git } from '../../base/process/git'
import { type Breadcrumbs, createBreadcrumbs, linesOf } from './breadcrumbs'
import { collectLoopReceiptItems, collectLoopStateItems } from './loopFiles'
import {
  collectLessonFixItems,
  collectLogFixItems,
  collectLoopLessonItems,
  collectLoopLogItems,
  collectMapItems,
  collectTodoFixItems,
} from './notes'
import { lineMatcher, routeOf } from './readMessage'

const CONTEXT_ROUTER_MAX_BYTES = 8000

export interface ContextPackRequest {
  message: string
  /** The project's folder. */
  root: string | null
  enabled: boolean
  runGit: Git['runGit']
}

export async function buildLocalContextPack({
  message,
  root,
  enabled,
  runGit,
}: ContextPackRequest): Promise<ContextPack> {
  const route = enabled ? routeOf(message) : 'none'
  if (!root || route === 'none') return { enabled, route: 'none', content: '', items: [] }

  const crumbs = createBreadcrumbs(root)
  const matches = lineMatcher(message)
  const isFix = route !== 'loop'
  if (isFix) await collectTodoFixItems(crumbs, matches)
  await collectMapItems(crumbs, matches)
  if (isFix) await collectLessonFixItems(crumbs, matches)
  if (route !== 'fix') {
    await collectLoopStateItems(crumbs)
    await collectLoopReceiptItems(crumbs)
    await collectLoopLessonItems(crumbs)
    await collectLoopLogItems(crumbs)
  }
  await collectChangedFiles(crumbs, runGit)
  if (isFix) await collectLogFixItems(crumbs, matches)

  const content = renderContextPack(route, crumbs.items)
  return { enabled, route, content, items: [...crumbs.items], byteLength: Buffer.byteLength(content) }
}

async function collectChangedFiles(crumbs: Breadcrumbs, runGit: Git['runGit']): Promise<void> {
  // A look mustn't take the index away from an engine that is committing.
  const options = { timeoutMs: 3000, env: { GIT_OPTIONAL_LOCKS: '0' } }
  const { ok, stdout } = await runGit(crumbs.root, ['status', '--short'], options)
  if (ok)
    crumbs.add(linesOf('git status --short', stdout.split('\n', 12)), 'changed file may affect fix context')
}

function renderContextPack(route: ContextPack['route'], items: readonly ContextPackItem[]): string {
  const whole = [
    '# Nuvro Context Router',
    `route: ${route}`,
    'Rules: breadcrumbs only; verify with tools before editing.',
    '',
    ...items.flatMap(({ file, line, reason, text }) => [
      `- ${file}${line ? `:${line}` : ''}`,
      `  included because: ${reason}`,
      `  ${text}`,
    ]),
  ].join('\n')
  const bytes = Buffer.from(whole)
  if (bytes.length <= CONTEXT_ROUTER_MAX_BYTES) return whole
  // The decoder holds back a character that the cut has split.
  return `${new StringDecoder().write(bytes.subarray(0, CONTEXT_ROUTER_MAX_BYTES))}\n...[context router truncated]`
}
