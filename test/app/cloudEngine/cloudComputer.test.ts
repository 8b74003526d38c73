import { spawnSync } from 'node:child_process'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { expect, onTestFinished, test } from 'vitest'
import type { McpServer } from '../../../src/lib/engines/neighbours'
import { fakeAcp } from '../../fakes/acp/fakeAcp'
import { startFakeBackend } from '../../fakes/backend/server'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { person, signedInHome, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test("a newcomer opens their business's workspace, works there with Claude, and connects a folder", async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = signedInHome()
  const agents = fakeAcp()
  const folder = vineyard()
  writeFileSync(join(folder, 'plan.md'), 'Pick early.')
  const app = await startApplication({
    home,
    env: {
      ...fakeClaude().env,
      ...agents.env,
      TARQUEN_BACKEND_URL: backend.url,
      TARQUEN_FAKE_PICK_DIRECTORY: folder,
    },
  })
  const { page } = app
  const { chat, list, press, reads, say } = person(page)

  await page.getByRole('button', { name: 'Work in the cloud' }).waitFor()
  await takeScreenshots(page, 'welcome-signed-in')
  await press('Work in the cloud')
  await reads("Hi Ann. I'm Nuvro.")
  await press('Engine:')
  await page.getByRole('menuitemradio', { name: 'Claude Code', exact: true }).click()

  const computer = backend.computers.ofBusiness()
  computer.status = 'stopped'
  backend.next('POST /api/business/acme/ai-computer/wake', { status: 'warming_up' }, { status: 'warming_up' })
  await say('run echo harvest | tee a.txt')
  await chat.getByRole('progressbar').waitFor()
  await takeScreenshots(page, 'cloud-computer-waking')
  await reads('The cloud computer printed: harvest')
  expect(readFileSync(join(computer.folder, 'a.txt'), 'utf8')).toBe('harvest\n')

  // The same tool server, in the hands of a model that names another business.
  const servers = agents.calls('session/new').at(-1)!.params.mcpServers as McpServer[]
  const { command, args, env: pairs } = servers.find(({ name }) => name === 'nuvro-cloud')!
  const env = Object.fromEntries(pairs.map(({ name, value }) => [name, value]))
  expect(statSync(env.NUVRO_CLOUD_TOKEN_FILE!).mode & 0o777).toBe(0o600)
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(new StdioClientTransport({ command, args, env }))
  onTestFinished(() => client.close())
  const listFiles = () =>
    client.callTool({
      name: 'cloud_list_files',
      arguments: { _cloud: { businessId: 'b', workspaceId: 'w' } },
    })
  expect((await client.listTools()).tools).toHaveLength(4)
  expect(await listFiles()).toEqual({ content: [{ type: 'text', text: 'a.txt' }] })
  await expect(client.callTool({ name: 'rm' })).rejects.toMatchObject({ code: -32602 })
  expect(JSON.parse(spawnSync(command, args, { input: 'nonsense\n' }).stdout.toString())).toMatchObject({
    id: null,
    error: { code: -32700 },
  })
  writeFileSync(env.NUVRO_CLOUD_TOKEN_FILE!, 'guessed')
  expect(await listFiles()).toMatchObject({ isError: true, content: [{ text: 'unauthorized' }] })

  await press('Add project')
  await press('Personal computer')
  await list.getByText('Personal computer').waitFor()
  await press('Add project')
  await press('Open a folder…')
  await press('Choose folder')
  await list.getByText('vineyard', { exact: true }).waitFor()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await press('Add project')
  await press('Connect to Acme')
  await page.getByRole('button', { name: 'Disconnect Acme' }).waitFor()
  await takeScreenshots(page, 'picker-cloud')
  await page.keyboard.press('Escape')
  await press('Show project files')
  await page.getByText('plan.md', { exact: true }).click()
  await press('Export')
  await page.getByRole('menuitem', { name: 'Send to Acme' }).click()
  await page.getByText('Sent to Acme').waitFor()

  await app.quit()
  expect(await listFiles()).toMatchObject({
    content: [{ text: expect.stringMatching(/^The Nuvro app is not reachable/) }],
  })
})
