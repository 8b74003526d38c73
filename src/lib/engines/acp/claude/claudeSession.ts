/** Sets a new Claude session's permissions, model and effort, and says which model it has really taken. */

import { succeeds } from '../../../base/async/outcomes'
import { type Fields, recordOf, recordsOf, textOf } from '../../../base/json/fields'
import { type ForeignFolder, foreignFolderOptions } from '../../claude/foreignFolder'
import type { AcpClient } from '../acpClient'
import type { AcpSession, ConfirmedModel } from '../acpSession'
import type { Measure } from '../phases'

const MODE = 'bypassPermissions'

/** They hold for the one session; the person's own settings stay as they are. */
export const claudeSessionOptions = (
  foreignFolder: ForeignFolder | null,
  localToolsOff?: readonly string[],
) => ({
  settings: { disableClaudeAiConnectors: true },
  ...(foreignFolder && foreignFolderOptions(foreignFolder)),
  ...(localToolsOff && { disallowedTools: [...localToolsOff] }),
})

/** Fails when the session offers a setting and then doesn't take it. Older adapters offer none, and are asked as best we can. */
export async function configureClaudeAcpSession(
  client: Pick<AcpClient, 'request'>,
  { id: sessionId, result }: AcpSession,
  { model, effort, measure }: { model: string | null; effort: string; measure: Measure },
): Promise<ConfirmedModel> {
  const session = { ...result }
  const isOffered = (id: string) => optionOf(session, id) !== undefined
  const isInForce = (id: string, value: string) =>
    id === 'model' ? runsModel(session, value) : optionOf(session, id)?.currentValue === value
  const ask = (id: string, method: string, params: object) =>
    measure(`configure_${id}`, () => client.request<Fields>(method, { sessionId, ...params }))

  async function setOption(id: string, value: string): Promise<void> {
    if (isInForce(id, value)) return
    const wasOffered = isOffered(id)
    const { configOptions } = await ask(id, 'session/set_config_option', { configId: id, value })
    if (configOptions) session.configOptions = configOptions
    if (wasOffered && !isInForce(id, value)) throw new Error(`Claude did not confirm the requested ${id}.`)
  }

  const setTheOlderWay = async (id: 'mode' | 'model', value: string) =>
    (await succeeds(ask(id, `session/set_${id}`, { [`${id}Id`]: value }))) || succeeds(setOption(id, value))

  await (isOffered('mode') ? setOption('mode', MODE) : setTheOlderWay('mode', MODE))

  let confirmedModel = confirmedClaudeModel(session)
  if (model && !runsModel(session, model)) {
    if (isOffered('model')) {
      await setOption('model', model)
      confirmedModel = confirmedClaudeModel(session) ?? model
    } else confirmedModel = (await setTheOlderWay('model', model)) ? model : null
  }

  await (isOffered('effort') ? setOption('effort', effort) : succeeds(setOption('effort', effort)))
  return { confirmedModel, confirmedModelValue: acknowledgedClaudeModel(session) }
}

/** An alias such as `opus` stands for the version that its name in this session gives, and for no other. */
export function confirmedClaudeModel(session: Fields): string | null {
  const value = acknowledgedClaudeModel(session)
  if (!value) return null
  const [, family, context] = /^(haiku|sonnet|opus|fable)(?:\[(\d+m)\])?$/.exec(canonical(value)) ?? []
  if (!family) return canonical(value)

  const name = displayNameOf(session, value).toLowerCase()
  const [, named, version, namedContext] =
    /^(?:claude )?([a-z]+) (\d+(?:\.\d+)?)(?: \((\d+m) context\))?$/.exec(name) ?? []
  if (!version || named !== family || (namedContext && namedContext !== context)) return value
  return `claude-${family}-${version.replace('.', '-')}${context ? `[${context}]` : ''}`
}

function acknowledgedClaudeModel(session: Fields): string | null {
  const value = textOf(optionOf(session, 'model')?.currentValue ?? recordOf(session.models).currentModelId)
  return /^[a-z\d.:[\]-]{1,64}$/i.test(value) ? value : null
}

const runsModel = (session: Fields, model: string) =>
  [acknowledgedClaudeModel(session), confirmedClaudeModel(session)].some(
    id => id !== null && canonical(id) === canonical(model),
  )

function displayNameOf(session: Fields, value: string): string {
  const choices = recordsOf(optionOf(session, 'model')?.options).flatMap(one => [
    one,
    ...recordsOf(one.options),
  ])
  const models = recordsOf(recordOf(session.models).availableModels)
  return textOf((choices.find(one => one.value === value) ?? models.find(one => one.modelId === value))?.name)
}

const canonical = (id: string) => id.toLowerCase().replace(/-(\d+m)$/, '[$1]')
const optionOf = (session: Fields, id: string) =>
  recordsOf(session.configOptions).find(option => option.id === id)
