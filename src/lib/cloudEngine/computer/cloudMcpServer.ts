/** The tool server that an engine starts for a cloud project. It knows no sign-in, and hands each call to the application. */
import { refuse } from '../../base/answers'
import { type Fields, textOf } from '../../base/json/fields'
import { postToApp, resolveToken } from '../../browser/controlLine/postToApp'
import type { ToolServer } from '../../browser/controlLine/serveTools'
import { cloudBinding } from '../../engines/acp/cloudProject'
import { CLOUD_CALL_TIMEOUT_MS, CLOUD_SERVER_NAME, CLOUD_TOOLS, NOT_CONNECTED } from './cloudToolTable'

export function cloudMcpServer(env: NodeJS.ProcessEnv): ToolServer {
  const binding = cloudBinding({
    businessId: env.NUVRO_CLOUD_BUSINESS_ID,
    workspaceId: env.NUVRO_CLOUD_WORKSPACE_ID,
  })

  const forward = async (name: string, args: Fields): Promise<Fields> =>
    postToApp({
      baseUrl: env.NUVRO_CLOUD_URL,
      token: await resolveToken(env.NUVRO_CLOUD_TOKEN_FILE),
      name,
      // Last, so that no model chooses the computer.
      args: { ...args, _cloud: binding },
      timeoutMs: CLOUD_CALL_TIMEOUT_MS,
    })

  return {
    name: CLOUD_SERVER_NAME,
    tools: CLOUD_TOOLS,
    async callTool(name, args) {
      const reply: Fields = binding ? await forward(name, args) : refuse(NOT_CONNECTED)
      if (reply.ok) return { content: [{ type: 'text', text: textOf(reply.text) }] }
      const error = textOf(reply.error).replace(
        'The Nuvro browser is not reachable',
        'The Nuvro app is not reachable',
      )
      return { content: [{ type: 'text', text: error || 'The cloud action failed.' }], isError: true }
    },
  }
}
