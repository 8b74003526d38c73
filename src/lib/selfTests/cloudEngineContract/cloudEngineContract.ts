/** Two self-tests run the cases of the cloud engine's contract: one through the bridge, one through the composer. */
import { basename, resolve } from 'node:path'
import { validateNuvro2DesktopContractResult } from '../../cloudEngine/contract/assertions'
import { nuvro2DesktopContractCases } from '../../cloudEngine/contract/cases'
import chat from '../frame/chat.page.js?raw'
import { type Driver, failureOf, type Result, type SelfTestRun } from '../frame/driver'
import { showChatList } from '../frame/loading'
import { pageCode } from '../frame/pageCode'
import steps from './cloudEngineContract.page.js?raw'

const call = pageCode(chat, steps)

export const runNuvro2DesktopContractSmoke: Driver = async run => {
  const workspace = workspaceOf(run)
  const cases = nuvro2DesktopContractCases()
  return judge(
    await run.inPage(call('askThroughBridge', cases, workspace, identityPreamble(workspace))),
    workspace,
  )
}

export const runNuvro2DesktopUiContractSmoke: Driver = async run => {
  const every = nuvro2DesktopContractCases()
  const named = (run.env.TARQUEN_NUVRO2_DESKTOP_UI_CONTRACT_CASE_IDS ?? '')
    .split(',')
    .map(id => id.trim())
    .filter(Boolean)
  const unknown = named.filter(name => !every.some(({ id }) => id === name))
  if (unknown.length > 0) return failureOf(`unknown case id: ${unknown.join(', ')}`)

  await showChatList(run)
  const workspace = workspaceOf(run)
  const cases = every.filter(({ id }) => named.length === 0 || named.includes(id))
  return judge(await run.inPage(call('askThroughComposer', cases, workspace)), workspace)
}

const workspaceOf = ({ knob, env, appPath }: SelfTestRun) =>
  resolve(knob('WORKSPACE', env.TARQUEN_CWD || appPath))

const judge = (collected: Result, workspacePath: string) =>
  validateNuvro2DesktopContractResult(collected, {
    workspacePath,
    inventorySource: 'desktop',
    casualSource: 'backend_tools',
    capabilitySource: 'backend_tools',
  }) as Result

/** The lane treats the text after the last rule as the person's words. */
const identityPreamble = (workspace: string) => `# Nuvro Desktop identity
You are Nuvro 2 inside Nuvro Desktop. Do not present yourself as a generic AI assistant or underlying model provider.
If asked who you are, say you are Nuvro 2 in Nuvro Desktop, here to help with this workspace.
Active project: ${basename(workspace) || 'unknown'}
Workspace path: ${workspace}
You have local project access when the user asks for project evidence or action.
When asked what you can access, say explicitly that this is the local workspace at ${workspace}.
For greetings or casual chat, answer normally without inspecting the project.
Keep it fast: use the fewest tools needed and avoid broad scans unless asked.

---

`
