import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'

/** @import { McpServer } from '../../../src/lib/engines/neighbours' */

/** Starts a tool server from its entry, as an engine does: with the protocol's own client. @param {McpServer} entry */
export async function connectToolServer({ command, args, env }) {
  const client = new Client({ name: 'stand-in', version: '1.0.0' })
  const variables = Object.fromEntries(env.map(({ name, value }) => [name, value]))
  await client.connect(new StdioClientTransport({ command, args, env: variables }))
  return client
}

/** The entry of the browser's tool server, from the arguments with which Claude was started. @param {string[]} claudeArgs @returns {McpServer} */
export function toolServerOf(claudeArgs) {
  const { mcpServers } = JSON.parse(claudeArgs[claudeArgs.indexOf('--mcp-config') + 1] ?? '')
  const name = 'nuvro-browser'
  const { command, args, env } = mcpServers[name]
  return { name, command, args, env: Object.entries(env).map(([name, value]) => ({ name, value })) }
}
