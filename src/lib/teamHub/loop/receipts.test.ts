import { utimesSync } from 'node:fs'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../../../../test/support/temporaryFolder'
import { latestTeamHubReceipt, newReceiptPath, writeReceipt } from './receipts'

test('an endless run that still writes is the latest, also beside a shorter one that began later', async () => {
  const root = temporaryFolder()
  const endless = newReceiptPath(root, 'cadence').replace(/\d{4}(?=-\d\d-\d\dT)/, '2024')
  const short = await writeReceipt(root, 'cadence', { run: 'short' })
  utimesSync(short, 1, 1)
  await writeReceipt(root, 'cadence', { run: 'endless' }, endless)
  expect(await latestTeamHubReceipt(root, 'cadence')).toMatchObject({ payload: { run: 'endless' } })
})
