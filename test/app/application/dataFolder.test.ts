import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { startApplication } from '../../support/application'
import { temporaryFolder } from '../../support/temporaryFolder'
import { writtenChat } from '../../support/writtenChat'

test('a window opens on projects and chats with wrong fields', async () => {
  const home = temporaryFolder()
  const write = (file: string, value: object) =>
    writeFileSync(join(home, '.tarquen', file), JSON.stringify(value))
  mkdirSync(join(home, '.tarquen/threads/p1'), { recursive: true })
  write('projects.json', [
    { id: 'p1', name: 'vineyard', path: temporaryFolder() },
    { id: 5, name: { a: 1 }, path: 7 },
  ])
  const messages = [null, { id: 'm0', role: 'assistant', text: { a: 1 } }, ...writtenChat.messages]
  write('threads/p1/t_water.json', { ...writtenChat, title: { a: 1 }, messages })

  const { page } = await startApplication({ home })
  await page.getByRole('navigation').getByText('Untitled').click()
  await page.getByRole('main').getByText('Make a water plan for August and check it.').waitFor()
})
