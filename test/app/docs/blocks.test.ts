import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { configFence as fence } from '../../../src/lib/docs/markdown/embeds'
import { WATERING_WIDGET } from '../../fakes/backend/blockAnswers'
import { asCloud } from '../../fakes/backend/routes/cloudEngine'
import { startFakeBackend } from '../../fakes/backend/server'
import { everyBlock } from '../../fakes/demo/everyBlock'
import { layDemoHome } from '../../fakes/demo/home'
import { temporaryFolder } from '../../support/temporaryFolder'
import { blocksPage } from './blocksPage'
import { editorPage } from './editorPage'

test('a person edits data and has blocks generated', async () => {
  const backend = await startFakeBackend()
  onTestFinished(backend.close)
  const home = temporaryFolder()
  layDemoHome(home)
  const { page, surface, open, call, block, press, saved } = await blocksPage({
    home,
    env: { TARQUEN_BACKEND_URL: asCloud(backend.url) },
  })
  await open(everyBlock)
  await surface.frameLocator('iframe').getByText('72 litres').waitFor()
  expect(await call('readBack')).toBe(everyBlock)

  await press('metric', 'Edit this metric')
  await page.getByLabel('Label').fill('Users')
  await page.getByLabel('Value').fill('13')
  await page.keyboard.press('Enter')
  await saved().toContain('```metric\n{"label":"Users","value":"13"}\n```')
  await block('metric').getByText('13').waitFor()
  await press('chart', 'Edit this chart')
  await page.keyboard.press('Escape')

  await press('chart', 'Regenerate this block')
  await block('chart').getByText('West', { exact: true }).waitFor()
  await saved().toContain('{"label":"West","value":7}],"prompt":"The harvest by month"}')
  await press('ask', 'Generate')
  await saved().toContain('"answer":"You asked: **Which bed needs water first?**"')
  await press('build', 'Generate')
  await saved().toContain('\n\n## A plan for the autumn\n\n- Sow **garlic**\n')
  await press('interactive', 'Generate')
  await saved().toContain(`Drain the valves\n\n${WATERING_WIDGET}\n\n`)
  backend.next('POST /api/agent/agent-1/image/generate', { images: [] })
  await press('image', 'Generate')
  await block('image').getByText('No image returned from Nuvro.').waitFor()
  await press('image', 'Generate')
  await block('image').locator('img[src^="data:image/jpeg"]').waitFor()

  await open('Sow ‹deep› now.')
  await page.getByRole('button', { name: 'Ask about this' }).click()
  await page.getByLabel('Question').fill('How deep?')
  await page.keyboard.press('Enter')
  await saved().toMatch(/^Sow deep now\.\n\n```ask\n{"ref":"How deep\? “deep”",.*"answer":/)
})

test('a list that a person has made is used inside a document', async () => {
  const { page, surface, open, draft } = await editorPage()
  await open('```app\n{}\n```')
  await page.evaluate(`{
    const schema = { title: 'My books', fields: [{ name: 'title', label: 'Title', kind: 'text', required: true }] }
    const rows = []
    Object.assign(editor.bridge, {
      listApps: async () => ({ ok: true, apps: [{ slug: 'books', name: 'My books', render: 'local', native: null }] }),
      getLocalApp: async () => ({ ok: true, schema, rows }),
      mutateLocalApp: async ({ values }) => ({ ok: true, rows: [...rows, { id: '1', values }] }),
    })
  }`)
  await surface.getByRole('button', { name: 'Show app' }).click()
  await surface.getByLabel('Choose a Nuvro app').selectOption('My books')
  await surface.getByLabel('Title').fill('Dune')
  await page.keyboard.press('Enter')
  await surface.getByRole('heading', { name: 'Dune' }).waitFor()
  expect(await draft()).toBe('```app\n{"slug":"books"}\n```')
  await surface.locator('[data-md-block-config]').getByText('My books').waitFor()
})

test('a widget runs walled off, a mission is run, taken up, steered and sent to a task', async () => {
  const { page, surface, open, call, type, block, press, saved } = await blocksPage()
  const widget = `<div style="height:400px">Grüße <SCRIPT>
const tried = [() => parent.document, () => localStorage, () => tarquen, () => fetch('/index.html', { mode: 'no-cors' })]
Promise.allSettled(tried.map(async reach => reach())).then(all => document.body.append(all.map(each => each.status).join()))
</SCRIPT></div>`
  await open(`One‹›\n\n\n\n${widget}\n`)
  const walledOff = () =>
    surface
      .frameLocator('iframe[sandbox="allow-scripts"]')
      .getByText('rejected,rejected,rejected,rejected')
      .waitFor()
  await walledOff()
  await expect.poll(async () => (await surface.locator('iframe').boundingBox())?.height).toBeGreaterThan(400)
  await type('!')
  await saved().toBe(`One!\n\n\n\n${widget}\n`)
  await surface.locator('[data-md-html]').evaluate(moved => moved.after(moved.previousElementSibling!, moved))
  await walledOff()
  const exported = await call<string>('exported')

  await open(fence('mission', { prompt: 'Count the beds', status: 'running' }))
  await saved().toContain('"status":"interrupted","runId":"","error":"this run has no receipt to check"')
  await press('mission', 'Steer')
  await type('Only the north{Enter}ones')
  await press('mission', 'Add follow-up')
  await saved().toContain(
    '{"prompt":"Only the north\\nones\\n\\nThis continues an earlier mission in this doc.\\nOriginal mission: \\"Count the beds\\""}',
  )

  await page.evaluate(`Object.assign(editor.bridge, {
    runMissionBlock: async () => { throw new Error('No missions today.') },
    getMissionBlockStatus: async () => ({ ok: true, updatedAt: new Date().toISOString(), ...window.receipt }),
    delegateTask: () => new Promise(answer => { window.answers = [...(window.answers ?? []), answer] }),
  })`)
  await press('mission', 'Run again')
  await block('mission').getByText('No missions today.').waitFor()
  await page.evaluate(`window.receipt = { status: 'running', stage: 'Reading' }
    editor.bridge.runMissionBlock = async () => ({ ok: true, status: 'queued', runId: 'r1' })`)
  await press('mission', 'Run again')
  await block('mission').getByText('Reading').waitFor()
  await open(await call<string>('draft'))
  await block('mission').getByText('Reading').waitFor()
  await page.evaluate(`window.receipt = { status: 'done', output: 'There are **four**. ' }`)
  await block('mission').getByText('There are four.').waitFor()
  await saved().toContain('"status":"done","runId":"r1","receiptPath":"","output":"There are **four**."')

  await block('mission').getByRole('button', { name: 'Send to task' }).dblclick()
  expect(await page.evaluate(`answers.map(answer => answer({ ok: true, task_id: 'T-7' })).length`)).toBe(1)
  await block('mission').getByText('Task T-7 created. Work has not started.').waitFor()
  await saved().toContain('"taskRef":"T-7"')

  await (await loadInSandbox(page, exported))
    .frameLocator('[data-md-frame="mdw-0"]')
    .getByText('Grüße')
    .waitFor()
})

test('an exported page shows a wide table whole, and nothing that its markup would lay over it', async () => {
  const { page, open, call } = await blocksPage()
  const row = (cell: string) => `|${`${cell}|`.repeat(12)}\n`
  await open(
    `${row('a_word_that_stays')}${row('-')}\n<div style="position:fixed;inset:0">Over all</div>\n\nLast\n`,
  )
  const exported = await loadInSandbox(page, await call('exported'))
  await exported.getByText('Last').click()
  expect(await exported.locator('html').evaluate(html => html.scrollWidth - html.clientWidth)).toBe(0)
})

/** An exported page has no policy of ours; the sandbox's document stands in for it. Its text is as wide as on paper. */
async function loadInSandbox(page: Page, html: string) {
  await page.evaluate(`{
    const frame = Object.assign(document.createElement('iframe'), { id: 'exported', src: 'sandbox.html', width: 720 })
    frame.onload = () => frame.contentWindow.postMessage({ sandboxedHtml: ${JSON.stringify(html)} }, '*')
    document.querySelector('.docs-editor-page').prepend(frame)
  }`)
  return page.frameLocator('#exported')
}
