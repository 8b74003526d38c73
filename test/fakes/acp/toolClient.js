import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'

/** Starts a tool server from its entry, as an engine does: with the protocol's own client. */
export async function connectToolServer({ command, args, env }) {
  const client = new Client({ name: 'stand-in', version: '1.0.0' })
  const variables = Object.fromEntries(env.map(({ name, value }) => [name, value]))
  await client.connect(new StdioClientTransport({ command, args, env: variables }))
  return client
}
