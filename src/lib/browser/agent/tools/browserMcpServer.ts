/** The tool server that an engine starts. It passes each call to the application, and words the answer for a model. */
import { APP_PANE_TOOL } from '../../../apps/panes/appPaneTool'
import { type Fields, textOf } from '../../../base/json/fields'
import { INTERFACE_TOOL_NAMES, INTERFACE_TOOLS } from '../../../look/store/interfaceTools'
import { TEAM_TOOL_NAMES, TEAM_TOOLS } from '../../../members/handoff/teamTools'
import type { ToolServer } from '../../controlLine/serveTools'
import { BROWSER_SERVER_NAME, BROWSER_TOOLS } from './browserTools'
import { callApp } from './callApp'

export const browserMcpServer = (env: NodeJS.ProcessEnv): ToolServer => ({
  name: BROWSER_SERVER_NAME,
  tools: [...BROWSER_TOOLS, ...INTERFACE_TOOLS, ...TEAM_TOOLS, APP_PANE_TOOL],
  async callTool(name, args, signal) {
    const reply = await callApp(env, { name, args, signal })
    if (reply.ok === false)
      return { content: [{ type: 'text', text: failureText(name, reply) }], isError: true }
    if (reply.image)
      return { content: [{ type: 'image', data: reply.image, mimeType: reply.mimeType || 'image/png' }] }
    return { content: [{ type: 'text', text: successText(name, reply) }] }
  },
})

function successText(name: string, reply: Fields): string {
  if (INTERFACE_TOOL_NAMES.includes(name)) return JSON.stringify(reply)
  if (TEAM_TOOL_NAMES.has(name)) return [reply.text, JSON.stringify(reply)].filter(Boolean).join('\n')
  return textOf(reply.text)
}

function failureText(name: string, reply: Fields): string {
  if (INTERFACE_TOOL_NAMES.includes(name)) return JSON.stringify(reply)
  return (
    textOf(reply.error) || (TEAM_TOOL_NAMES.has(name) ? 'The handoff failed.' : 'The browser action failed.')
  )
}
