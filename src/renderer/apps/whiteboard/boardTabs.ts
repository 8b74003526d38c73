/** Finds the browser tab that shows a project's board. */
import type { Bridge } from '../../../../bridge/page'
import { recordOf, textOf } from '../../../lib/base/json/fields'
import { jsonOf } from '../../../lib/base/json/json'
import type { BrowserTab, Project } from '../../../types'
import type { windowStorage } from '../../windowStorage'

export type BoardStorage = Pick<typeof windowStorage, 'read' | 'write'>

/** Each local project's board has its own port. */
export function isSameBoard(one: string, other: string): boolean {
  const board = localBoardAt(one)
  return board !== undefined && board.origin === localBoardAt(other)?.origin
}

/** An address without a page shows the project's chosen one. */
export function isSamePage(one: string, other: string): boolean {
  const [page, otherPage] = [one, other].map(address => localBoardAt(address)?.searchParams.get('page'))
  return isSameBoard(one, other) && (page ?? otherPage) === (otherPage ?? page)
}

/** A failure to read counts as no tab. */
export async function readActiveTab(
  bridge: Pick<Bridge, 'browserGetState'>,
): Promise<BrowserTab | undefined> {
  const { state } = (await bridge.browserGetState().catch(() => undefined)) ?? {}
  return state?.tabs.find(({ id }) => id === state.activeTabId)
}

export const rememberBoard = (storage: BoardStorage, project: Project, url: string): void =>
  storage.write(keyOf(project), JSON.stringify({ path: pathOf(project), url }))

/** The last address of the project's board. Empty if the project's folder has moved. */
export function rememberedBoard(storage: BoardStorage, project: Project): string {
  const { path, url } = recordOf(jsonOf(storage.read(keyOf(project)) ?? ''))
  return path === pathOf(project) ? textOf(url) : ''
}

const keyOf = ({ id }: Project) => `tarquen:whiteboard:v1:${id}`
const pathOf = ({ kind, path = '' }: Project) => (kind === 'cloud' ? '' : path)

function localBoardAt(address: string): URL | undefined {
  const url = URL.canParse(address) ? new URL(address) : undefined
  const isBoard =
    url?.hostname === '127.0.0.1' && url.pathname === '/' && url.searchParams.get('projectBoard') === '1'
  return isBoard ? url : undefined
}
