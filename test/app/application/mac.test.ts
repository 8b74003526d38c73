import { expect, test } from 'vitest'
import { fakeMac } from '../../fakes/mac/fakeMac'
import { startApplication } from '../../support/application'

test('on a Mac the page knows it, and a link is handed to Chrome by the system', async () => {
  const mac = fakeMac()
  const { inPage, page } = await startApplication({ env: mac.env })
  expect(await page.evaluate('__NUVRO_MACHINE__')).toMatchObject({ platform: 'darwin', arch: 'arm64' })
  await inPage(tarquen => tarquen.openExternal('https://nuvro.example/', 'chrome'))
  expect(mac.calls()).toEqual([
    { program: 'open', args: ['-b', 'com.google.Chrome', 'https://nuvro.example/'] },
  ])
})
