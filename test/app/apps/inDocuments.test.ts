import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { configFence as fence } from '../../../src/lib/docs/markdown/embeds'
import { layDemoHome } from '../../fakes/demo/home'
import { temporaryFolder } from '../../support/temporaryFolder'
import { blocksPage } from '../docs/blocksPage'

test('an app shows inside a document, and a document as an app', async () => {
  const home = temporaryFolder()
  layDemoHome(home)
  const { page, open, block, press, saved } = await blocksPage({ home })
  await open(
    `${fence('ask', { prompt: 'Which bed?', answer: 'The **south** one.' })}\n\n${fence('app', { slug: 'reports' })}`,
  )
  await press('app', 'Show app')
  await block('app').getByText('Tasks done by day').waitFor()
  await block('app').getByLabel('Choose a Nuvro app').selectOption('security')
  await block('app').getByText('Sample data').waitFor()
  await saved().toContain('```app\n{"slug":"security"}\n```')
  await press('app', 'Close')

  const docPath = join(home, 'garden/numbers/zero.md')
  mkdirSync(join(docPath, '..'))
  writeFileSync(docPath, fence('metric', { value: 0 }))
  expect(await page.evaluate(`tarquen.getDocAppExperience(${JSON.stringify(docPath)})`)).toMatchObject({
    source: 'doc',
    experience: { entry: [{ type: 'stat', value: '0' }] },
  })
})
