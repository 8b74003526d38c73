/** The tool server that an engine starts for a cloud project. It knows no sign-in, and hands each call to the application. */
import { textOf } from '../../base/json/fields'
import { postToApp, resolveToken } from '../../browser/controlLine/postToApp'
import type { ToolServer } from '../../browser/controlLine/serveTools'
import { CLOUD_CALL_TIMEOUT_MS, CLOUD_SERVER_NAME, CLOUD_TOOLS } from './cloudToolTable'

export const cloudMcpServer = (env: NodeJS.ProcessEnv): ToolServer => ({
  name: CLOUD_SERVER_NAME,
  tools: CLOUD_TOOLS,
  async callTool(name, args, signal) {
    const reply = await postToApp({
      baseUrl: env.NUVRO_CLOUD_URL,
      token: await resolveToken(env.NUVRO_CLOUD_TOKEN_FILE),
      name,
      args,
      timeoutMs: CLOUD_CALL_TIMEOUT_MS,
      signal,
    })
    if (reply.ok) return { content: [{ type: 'text', text: textOf(reply.text) }] }
    const error = textOf(reply.error).replace(
      'The Nuvro browser is not reachable',
      'The Nuvro app is not reachable',
    )
    return { content: [{ type: 'text', text: error || 'The cloud action failed.' }], isError: true }
  },
})
