import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect } from 'vitest'
import { fakeNuvro } from '../../fakes/nuvro/fakeNuvro'
import { runSelfTests, type SelfTestPlace } from '../../support/selfTests'

function layTasks({ env, write }: SelfTestPlace): void {
  const review = { proof: 'Counted the packets: passed', approval_status: 'pending' }
  const tasks = [
    { title: 'Plan the rotation', status: 'open', objective: 'As in 01J9ZQ4V8K3M5N7P2R6T0W1XYZ.' },
    { title: 'Order potatoes', status: 'open' },
    { title: 'Add up the season', status: 'review', claimed_by: 'scout', review },
    { title: 'Update the seed list', status: 'review', claimed_by: 'scout', review },
  ].map((task, at) => ({ ...task, id: `t${at + 1}`, display_id: `GAR-${at + 1}` }))
  write('garden/.nuvro/state/tasks.projection.json', { schema: 'nuvro.task_projection.v1', tasks })
  Object.assign(env, fakeNuvro().env)
}

runSelfTests({
  'saved chats come back, and archived ones when asked for': {
    name: 'THREAD_HISTORY',
    prepare({ env, project, saveChat }) {
      env.TARQUEN_THREAD_HISTORY_SMOKE_PROJECT_ID = project.id
      saveChat('History Smoke Active', ['Still there?', 'history smoke active message from disk'])
      saveChat('History Smoke Archived', ['Done with this.'], { archivedAt: 1 })
    },
    result: { ok: true, listedThreads: 2, collapsedCommandOk: true },
  },

  'every section of the window opens, and the receipt says what the line says': {
    name: 'SECTION_LOADING',
    allSurfaces: true,
    prepare(place) {
      layTasks(place)
      place.saveChat('Section Loading Smoke', ['Ready?', 'Ready.'])
      // How fast they open is for the bench to say: this machine may be busy.
      place.env.TARQUEN_SECTION_LOADING_SMOKE_MAX_SECTION_MS = '15000'
      return told => {
        expect(JSON.parse(readFileSync(told.receiptPath, 'utf8'))).toEqual(told)
        const name = basename(told.receiptPath, '.json')
        expect(readdirSync(join(place.appPath, 'nuvro/runs'))).toEqual([`${name}.json`, `${name}.png`])
      }
    },
    result: {
      ok: true,
      sections: ['chat', 'tasks', 'team', 'integrations', 'command', 'settings'].map(name => ({
        name,
        readyOk: true,
      })),
    },
  },

  'a spinner that stays fails its section, and so does a button that is missing': {
    name: 'SECTION_LOADING',
    prepare({ env, appPath, saveChat, write }) {
      saveChat('Section Loading Smoke', ['Ready?', 'Ready.'])
      const page = join(appPath, 'dist/page/index.html')
      write(page, readFileSync(page, 'utf8').replace('</body>', '<p class="animate-spin">Stuck</p>$&'))
      env.TARQUEN_SECTION_LOADING_SMOKE_HIDDEN = 'team,integrations,command,settings'
      env.TARQUEN_SECTION_LOADING_SMOKE_MAX_SECTION_MS = '500'
      return ({ sections: [chat, tasks, team] }) => {
        expect(chat.busy).toContainEqual(expect.objectContaining({ reason: 'spinner', text: 'Stuck' }))
        expect(tasks.actionOk).toBe(false)
        expect(team).toEqual({ name: 'team', ok: true, skipped: 'hidden surface' })
      }
    },
    result: { ok: false, failed: ['chat', 'tasks'] },
  },

  'the brain, the team and the tasks sit well in the window': {
    name: 'TASTE_VALIDATOR',
    allSurfaces: true,
    prepare(place) {
      layTasks(place)
      place.saveChat('Taste Validator Smoke', ['How does it look?', 'Have a look.'])
      place.env.TARQUEN_TASTE_VALIDATOR_THEME = 'dark'
    },
    // The way to the team is in the sidebar, and that to the brain at the other end of the top bar.
    result: { ok: true, failed: ['top-cluster-compact'] },
  },

  'tasks go by their short references': {
    name: 'TASK_REF_POPULATED',
    allSurfaces: true,
    prepare(place) {
      layTasks(place)
      place.env.TARQUEN_TASK_REF_POPULATED_SMOKE_EXPECTED_REFS = '["GAR-1", "GAR-2", "GAR-3", "GAR-4"]'
    },
    result: { ok: true, plan: { failed: [] }, review: { failed: [] } },
  },

  'the review shows its lanes': {
    name: 'TASK_REVIEW_CAPABILITY',
    allSurfaces: true,
    prepare(place) {
      layTasks(place)
      place.env.TARQUEN_TASK_REVIEW_CAPABILITY_EXPECTED_LANES = '["needs-agent"]'
    },
    result: { ok: true, failed: [] },
  },
})
