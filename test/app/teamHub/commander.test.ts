import { expect, test } from 'vitest'
import { fakeClaude } from '../../fakes/claude/fakeClaude'
import { fakeCodex } from '../../fakes/codex/fakeCodex'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { startApplication } from '../../support/application'
import { gitProject } from '../../support/gitProject'
import { answerQuestion, person } from '../../support/person'
import { takeScreenshots } from '../../support/screenshots'

test('the Commander files work once, reports back, starts the loop, and remembers it all', async () => {
  const { root } = gitProject({
    'nuvro/team/ana/MEMBER.md': '---\nname: Ana\n---\n# Ana\n',
    'nuvro/team/ana/MISSION.md': '## North Star\nGrow the best beans.\n',
  })
  const [tool, codex] = [fakeNuvro(), fakeCodex()]
  const app = await startApplication({
    env: {
      ...fakeClaude().env,
      ...tool.env,
      ...codex.env,
      TARQUEN_FAKE_PICK_DIRECTORY: root,
      // Or the loop would set Ana to work before the person wakes her.
      TEAM_HUB_LOOP_SKIP_MEMBER_OPERATE: '1',
    },
  })
  const { page } = app
  const { composer, list, press, reads, say } = person(page)
  const told = (words: string | RegExp) =>
    page.getByRole('log', { name: 'Commander chat' }).getByText(words).first().waitFor()
  async function tell(line: string) {
    await page.getByRole('textbox', { name: 'Talk to Commander' }).fill(line)
    await page.keyboard.press('Enter')
  }
  async function allow() {
    await answerQuestion(await app.otherWindow('Allow Nuvro action?'), 'Allow once')
  }
  const verbs = () => tool.calls().flatMap(({ args }) => (args[0] === 'task' ? args[1] : []))

  // The team came with the folder.
  const question = app.otherWindow('Trust this folder?')
  await press('Add a folder')
  await answerQuestion(await question, 'Trust folder')
  await composer.waitFor()
  await press('Commander')
  await page.getByText('Tell Commander what to move').waitFor()
  await takeScreenshots(page, 'commander-empty')
  await tell('keep going')
  await told('There is nothing running to continue.')

  await tell('fix the login page')
  await page.getByRole('log').getByRole('heading').waitFor()
  expect(verbs().slice(0, 3)).toEqual(['delegate', 'claim', 'say'])
  await tell('fix the login page')
  await page.getByRole('log').getByRole('heading').nth(1).waitFor()
  expect(verbs().filter(verb => verb === 'delegate')).toHaveLength(1)

  await tell('run for 90 minutes')
  await allow()
  await told(/duration loop started for 60 minutes/)
  await tell('stop')
  await told(/duration loop stopped/)
  await page.getByRole('log').getByText('Proof', { exact: true }).last().click()
  await told(/Stop receipt: nuvro\/runs\/team-hub-loop-duration-stop-/)
  await takeScreenshots(page, 'commander')

  await page.reload()
  await told('There is nothing running to continue.')

  await press('Close Commander')
  await list.getByText('garden', { exact: true }).click()
  await press('Expand Team')
  await list.getByText(/^ana$/i).click()
  await page.getByRole('heading', { name: 'Ana', exact: true }).waitFor()
  await say('wake up zed')
  await reads('No one named "zed" on this project. Ana is here.')
  await say('please wake up Ana')
  await allow()
  await reads('Ana is waking.')

  await press('Commander')
  await tell('put Ana to sleep')
  await told('Ana is asleep.')
  await tell('pause everybody')
  await told('Everybody is asleep')
  expect(verbs().filter(verb => verb === 'delegate')).toHaveLength(1)
})
