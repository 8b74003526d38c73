import { expect, test } from 'vitest'
import { startApplication } from '../../support/application'
import { loadPageModule } from '../../support/pageModule'
import { takeScreenshots } from '../../support/screenshots'

test('a person works a screen of blocks: a long table, its drill-down, buttons and a form', async () => {
  const { page } = await startApplication()
  await loadPageModule(page, 'test/page/screen.tsx')
  await page.evaluate('showScreen({ canAct: true })')
  const screen = page.locator('[data-app-screen]')
  const press = (name: string | RegExp) => screen.getByRole('button', { name }).first().click()
  const rows = screen.locator('tr[aria-rowindex]')
  await screen.getByText("This block can't be shown yet.").waitFor()
  await takeScreenshots(page, 'block-screen')

  await press('Deal')
  await press('Deal')
  expect(await rows.first().textContent()).toMatch(/\$50,0\d0$/)
  await screen.locator('.apps-table-grid').evaluate(grid => grid.scrollTo(0, grid.scrollHeight))
  expect(await screen.locator('tr[aria-rowindex="5001"]').textContent()).not.toContain('$')
  expect(await rows.count()).toBeLessThan(60)

  await screen.getByLabel('Describe a list').fill('the best')
  await press('Make a list')
  await screen.getByText('Saved "Best fit" — 2 contacts.').waitFor()
  expect(await screen.locator('th').allTextContents()).toEqual(['Name', 'Status', 'Fit'])
  await press(/^Ann Okafor 0/)
  await press('Spring order')
  await press('← Ann Okafor 0')
  await press('← Back')
  expect(await rows.count()).toBe(2)

  await press('Write to Ann')
  await press('Rue Park')
  for (const [name, line] of [
    [' ', 'Name is required'],
    ['Taken', 'That name is taken.'],
    ['Ida', 'Added to your CRM.'],
  ] as const) {
    await screen.getByLabel('Name *').fill(name)
    await press(/^Save/)
    await screen.getByText(line).waitFor()
  }
  expect(await screen.getByLabel('Name *').inputValue()).toBe('')
  expect(await page.evaluate('heard')).toEqual([
    'ann@example.com',
    'Find leads.',
    { op: 'add', values: { name: 'Ida', status: 'lead', notes: '' } },
  ])

  // Another record leads back to the first screen; without callbacks it only shows.
  await press('Call Ann')
  await page.evaluate('showScreen({ canAct: false })')
  await screen.getByText('Up next').waitFor()
  expect(await screen.getByText(/Draft follow-ups|Rue Park|Add a contact|Make a list/).count()).toBe(0)
})
