import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { startApplication } from '../../support/application'
import { person, vineyard } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'
import { writtenChat } from '../../support/writtenChat'

// With all its pictures this takes a while on a busy computer.
test('from the first folder to the chats of the day before', async () => {
  const claude = fakeClaude()
  const env = { ...claude.env, TARQUEN_FAKE_PICK_DIRECTORY: vineyard() }
  const app = await startApplication({ env })
  const { chat, composer, list, press, reads, say } = person(app.page)

  await app.page.getByRole('heading', { name: "Hi. I'm Nuvro." }).waitFor()
  await takeScreenshots(app.page, 'welcome')
  await press('Add a folder')
  await composer.waitFor()
  await expect.poll(app.windows).toEqual(['vineyard - Nuvro'])
  await takeScreenshots(app.page, 'new-chat')

  await say('When do we water the young vines?')
  await reads('You said: When do we water the young vines?')
  await list.getByText('When do we water the young vines?').waitFor()
  await expect.poll(app.windows).toEqual(['When do we water the young vines? - vineyard - Nuvro'])

  await say('/plan proposes a plan')
  await chat.getByRole('heading', { name: 'The beds' }).waitFor()
  await takeScreenshots(app.page, 'proposed-plan')
  await press('Approve plan')
  await reads('You said: Approved. Go ahead with this plan.')
  expect(claude.calls().at(-1)).toMatchObject({
    args: expect.arrayContaining(['bypassPermissions', '--resume']),
    message: expect.stringContaining('Shall I?\n\n# The beds\n\n1. **Dig**\n2. Sow'),
  })

  await say('does not listen')
  await press('Stop')
  await reads('[stopped by user]')
  await say('works on it')
  await reads('Read 1 file, ran 1 search')
  await chat.getByText('So it went and went').waitFor()
  await takeScreenshots(app.page, 'running-turn')
  await app.page.reload()
  await chat.getByText('Stopped before it finished').waitFor()
  expect(await chat.innerText()).toContain('So it went and went')
  await takeScreenshots(app.page, 'interrupted-turn')
  await press('View receipt')
  await chat.getByText('tarquen.interrupted_turn_receipt.v1').waitFor()
  await press('Hide receipt')
  await press('Retry')
  await press('Stop')
  await expect.poll(() => app.inPage(tarquen => tarquen.takeCutOffTurns())).toEqual([])
  await say('is refused')
  await reads('This reply ended with an error.')
  await takeScreenshots(app.page, 'failed-turn')
  // Whoever is at the end stays there in a window of any size.
  expect(await chat.getByRole('button', { name: 'Jump to latest' }).count()).toBe(0)
  await app.inPage(async (tarquen, chat) => {
    const [project] = await tarquen.listProjects()
    await tarquen.saveThread({ ...chat, projectId: project!.id })
  }, writtenChat)
  await app.quit()

  const later = await startApplication({ home: app.home, env })
  const nextDay = person(later.page)
  await nextDay.list.getByTitle('Show threads').click()
  await nextDay.press('When do we water the young vines?')
  await nextDay.reads('You said: When do we water the young vines?')
  await nextDay.press(writtenChat.title)
  await nextDay.chat.getByRole('table').waitFor()
  await takeScreenshots(later.page, 'long-answer')
})
