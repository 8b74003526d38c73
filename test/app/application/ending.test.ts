import { expect, test } from 'vitest'
import { type Application, startApplication } from '../../support/application'
import { processesOf } from '../../support/launch'

test.each<[string, (app: Application) => unknown]>([
  ['the system asks it to end', app => app.quit()],
  ['it is asked while a window opens', app => app.inPage(tarquen => tarquen.newWindow()).then(app.quit)],
  ['its last window is closed', app => app.page.close()],
  ['its main process is killed', app => app.process.kill('SIGKILL')],
  ['its browser is killed', ({ home, process: { pid } }) => killBrowser(home, pid!)],
])('nothing stays behind when %s', async (_how, end) => {
  const app = await startApplication()
  expect(processesOf(app.home).length).toBeGreaterThan(3)
  await end(app)
  await app.exited
  await expect.poll(() => processesOf(app.home), { timeout: 5000 }).toEqual([])
})

function killBrowser(home: string, mainProcess: number) {
  for (const { pid } of processesOf(home)) if (pid !== mainProcess) process.kill(pid, 'SIGKILL')
}
