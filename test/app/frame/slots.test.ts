import { expect, test } from 'vitest'
import { sharedApplication, startApplication } from '../../support/application'
import { loadPageModule } from '../../support/pageModule'
import { showAllSurfaces } from '../../support/surfaces'
import { temporaryFolder } from '../../support/temporaryFolder'

test('a hidden view is neither shown nor fetched; switched on, it is fetched before it is opened', async () => {
  const { page } = await startApplication({ env: { TARQUEN_FAKE_PICK_DIRECTORY: temporaryFolder() } })
  const fetched: string[] = []
  page.on('request', request => fetched.push(request.url()))
  const hasFetched = (name: string) => fetched.some(url => url.includes(name))
  const beginWith = (view: string) =>
    page.evaluate(`localStorage.setItem('tarquen:default-main-view:v1', '${view}'); sessionStorage.clear()`)

  await beginWith('engines')
  await page.reload()
  await page.getByRole('button', { name: 'Add a folder' }).click()
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  await expect.poll(() => hasFetched('SkillMenu')).toBe(true)
  expect(hasFetched('EnginesScreen')).toBe(false)

  await beginWith('chat')
  await showAllSurfaces(page)
  await expect.poll(() => hasFetched('EnginesScreen')).toBe(true)

  await beginWith('engines')
  await page.reload()
  await page.getByRole('region', { name: 'Engines' }).waitFor()
})

test('a list of any length opens at its top and draws only what is near', async () => {
  const page = await pageWithSharedPieces()
  const list = page.getByRole('group', { name: 'Vines' })
  const row = (number: number) => list.getByText(`Vine ${number}`, { exact: true })
  await page.evaluate('showRows(0)')
  await page.evaluate('showRows(20000)')
  await row(1).waitFor()
  await list.evaluate(list => list.scrollTo(0, list.scrollHeight))
  await row(20000).waitFor()
  expect(await list.getByText('Vine').count()).toBeLessThan(300)
  await page.evaluate('showRows(3)')
  await row(1).waitFor()
})

test('a failure stays with the item or view that has it, and code that did not load is asked for again', async () => {
  const page = await pageWithSharedPieces()
  await page.evaluate('showFailures()')
  await page.getByText('Still here').waitFor()
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Loaded after all').waitFor()
})

async function pageWithSharedPieces() {
  const { page } = await sharedApplication()
  await loadPageModule(page, 'test/page/sharedPieces.tsx')
  return page
}
