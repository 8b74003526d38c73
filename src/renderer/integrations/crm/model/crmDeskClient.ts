/** The desk's only requests to the backend. None rejects, and missing fields get defaults. */
import type { Bridge } from '../../../../../bridge/page'
import { messageOf } from '../../../../lib/base/errors'
import { listOf, numberOf, textOf } from '../../../../lib/base/json/fields'
import { isRecord } from '../../../../lib/base/json/json'
import type {
  CrmDeskMarkRequest,
  CrmDeskSendRequest,
  CrmFailure,
  CrmImportResult,
  CrmWorkspacesResult,
} from '../../../../types'

export type DeskBridge = Pick<
  Bridge,
  'crmDeskToday' | 'crmDeskSend' | 'crmDeskMark' | 'crmDeskCheckReplies' | 'crmDeskImport'
>

export type CrmDeskApi = ReturnType<typeof crmDeskClient>
export type CrmWorkspaceApi = ReturnType<typeof crmWorkspaceClient>

/** The client of one list: a workspace's, or with null the person's own. */
export function crmDeskClient(bridge: DeskBridge, businessId: string | null) {
  const list = { businessId: businessId ?? undefined }
  return {
    loadToday: () => answerOf(() => bridge.crmDeskToday(list)),
    send: (request: CrmDeskSendRequest) => answerOf(() => bridge.crmDeskSend({ ...request, ...list })),
    mark: (request: CrmDeskMarkRequest) => answerOf(() => bridge.crmDeskMark({ ...request, ...list })),
    // New replies appear when the day is loaded next.
    checkReplies: () => bridge.crmDeskCheckReplies(list).catch(() => {}),
    async importLeads({ text }: { text: string }): Promise<CrmImportResult> {
      const answer = await answerOf(() => bridge.crmDeskImport({ text, ...list }))
      if (!answer.ok) return answer
      const { added = 0, updated = 0, skipped = 0, problems } = answer
      return { ok: true, added, updated, skipped, problems: listOf(problems) }
    },
  }
}

export const crmWorkspaceClient = (bridge: DeskBridge & Pick<Bridge, 'crmWorkspaces' | 'crmInstall'>) => ({
  async listWorkspaces(): Promise<CrmWorkspacesResult> {
    const answer = await answerOf(() => bridge.crmWorkspaces())
    if (!answer.ok) return answer
    const workspaces = listOf(answer.workspaces)
      .filter(workspace => isRecord(workspace) && textOf(workspace.businessId))
      .map(workspace => ({
        ...workspace,
        name: textOf(workspace.name) || 'Workspace',
        admins: listOf(workspace.admins),
      }))
    return { ok: true, workspaces, personal: { leadCount: numberOf(answer.personal?.leadCount) ?? 0 } }
  },
  install: (businessId: string) => answerOf(() => bridge.crmInstall({ businessId })),
  deskFor: (businessId: string | null) => crmDeskClient(bridge, businessId),
})

async function answerOf<Answer extends { ok: true } | CrmFailure>(
  call: () => Promise<Answer>,
): Promise<Exclude<Answer, CrmFailure> | Required<CrmFailure>> {
  try {
    const answer = await call()
    if (answer.ok) return answer as Exclude<Answer, CrmFailure>
    return {
      ok: false,
      error: textOf(answer.error) || 'That did not work. Try again.',
      status: answer.status ?? 502,
    }
  } catch (error) {
    return { ok: false, error: messageOf(error, 'Could not reach Nuvro. Try again.'), status: 0 }
  }
}
