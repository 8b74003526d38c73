/** The campaigns in a window: the list, the selected one, and its team's engines. */
import { createStore } from 'zustand/vanilla'
import type { Bridge } from '../../../../../bridge/page'
import { answerOrRefuse } from '../../../../lib/base/answers'
import { singleFlight } from '../../../../lib/base/async/singleFlight'
import { messageOf } from '../../../../lib/base/errors'
import type {
  CampaignFields,
  CampaignOp,
  CampaignOutcome,
  CampaignRoster,
  CampaignRow,
} from '../../../../types'
import { parseCampaignView } from './campaignRecord'
import { type CampaignDisplay, campaignDisplayReducer, type DisplayAction, EMPTY_DISPLAY } from './display'

/** Never rejects. */
export type CampaignRequest = <Op extends CampaignOp>(
  op: Op,
  fields: CampaignFields<Op>,
) => Promise<CampaignOutcome<Op>>

export interface CampaignsState {
  /** Undefined until the search for the tool has ended. */
  status?: CampaignOutcome<'status'>
  rows?: CampaignRow[]
  selectedId: string
  display: CampaignDisplay
  roster?: CampaignRoster
  /** The person's choice for the selected campaign's next run. Without it, the last run's is used. */
  nextRun?: { engine: string; shifts: boolean }
}

export type Campaigns = ReturnType<typeof createCampaigns>

export function createCampaigns(bridge: Pick<Bridge, 'zeroDizevudi'>) {
  const state = createStore<CampaignsState>(() => ({ selectedId: '', display: EMPTY_DISPLAY }))
  const dispatch = (action: DisplayAction) =>
    state.setState(({ display }) => ({ display: campaignDisplayReducer(display, action) }))
  let reads = 0

  const request = ((op, fields) =>
    answerOrRefuse(() => bridge.zeroDizevudi({ ...(fields as object), op }))) as CampaignRequest

  async function readView(): Promise<void> {
    const id = state.getState().selectedId
    const read = ++reads
    dispatch({ type: 'readStarted', read })
    if (!id) return dispatch({ type: 'readEnded', read })
    const view = await answerOrRefuse(async () => {
      const answer = await request('view', { id })
      return answer.ok ? { ...answer, campaign: parseCampaignView(answer.campaign) } : answer
    })
    if (!view.ok) return dispatch({ type: 'readEnded', read, message: view.error })
    dispatch({ type: 'readEnded', read, view })
    const { folderName, working, campaign } = view
    state.setState(({ rows }) => ({
      rows: rows?.map(row => (row.id === id ? { id, folderName, working, campaign } : row)),
    }))
  }

  async function readRoster(): Promise<void> {
    const id = state.getState().selectedId
    const roster = await request('roster', { id })
    if (roster.ok && id === state.getState().selectedId) state.setState({ roster })
  }

  async function readList(): Promise<void> {
    const answer = await request('list', {})
    if (answer.ok) state.setState({ rows: answer.campaigns.map(checkedRow) })
    else dispatch({ type: 'error', message: answer.error })
  }

  async function select(id: string): Promise<void> {
    // Also drops pending reads of the previous campaign.
    if (id !== state.getState().selectedId)
      state.setState({ selectedId: id, display: EMPTY_DISPLAY, roster: undefined, nextRun: undefined })
    await Promise.all([readView(), id && readRoster()])
  }

  return {
    state,
    request,
    readView,
    readList,
    select,

    open: singleFlight(async () => {
      const status = await request('status', {})
      state.setState({ status })
      if (!status.ok) return
      await readList()
      const { selectedId, rows } = state.getState()
      await select(selectedId || (rows?.[0]?.id ?? ''))
    }),

    /** Reads the view for a timer, which waits for a slow tool before it asks again. */
    poll: singleFlight(readView),

    async setMember(member: string, engine: string | null, model: string | null) {
      const answer = await request('set-member', { id: state.getState().selectedId, member, engine, model })
      if (answer.ok) await readRoster()
      return answer
    },
  }
}

function checkedRow(row: CampaignRow): CampaignRow {
  try {
    return { ...row, campaign: row.campaign && parseCampaignView(row.campaign) }
  } catch (error) {
    return { ...row, campaign: null, error: messageOf(error) }
  }
}
