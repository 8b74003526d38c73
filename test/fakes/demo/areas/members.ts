import { dailyLogFile } from '../../../../src/lib/docs/projectNotes/dailyLog'
import {
  memberContractMarkdown,
  memberGoalsJson,
  memberInitialLogMarkdown,
  memberLessonsMarkdown,
  memberMissionMarkdown,
} from '../../../../src/lib/members/hiring/memberScaffold'
import type { DemoArea } from '../area'

const DAY = 86_400_000

const TEAM = [
  {
    slug: 'ada',
    name: 'Ada',
    role: 'Irrigation engineer',
    mission: 'Every bed gets the water that it needs, and no more.',
    scope: 'The valves, the sensors and the code that drives them.',
    goal: 'Find out why the bean bed is watered twice',
    daysAgo: 9,
  },
  {
    slug: 'basil',
    name: 'Basil',
    role: 'Keeper of the notes',
    mission: 'What was sown, where and when can be looked up in a minute.',
    scope: 'The journal, the seed list and the watering plan.',
    goal: 'Bring the seed list up to date',
    daysAgo: 4,
  },
  {
    slug: 'scout',
    name: 'Scout',
    role: 'Researcher',
    mission: 'Find what grows well in heavy soil, with sources.',
    scope: 'Reads and reports; changes nothing in the garden.',
    goal: 'Compare three ways to keep slugs off kale',
    daysAgo: 21,
  },
]

/** Waits for the person's yes. */
const EXPERIMENT = {
  id: 'exp-wool',
  title: 'Wool pellets on one row',
  status: 'blocked',
  block: { ask: 'May I try wool pellets on one row of kale for a week?' },
}

export const demo: DemoArea = {
  lay({ now, write }) {
    for (const { slug, goal, daysAgo, ...described } of TEAM) {
      const folder = `garden/nuvro/team/${slug}`
      const hired = new Date(now - daysAgo * DAY)
      const contract = {
        ...described,
        proof: 'A changed file, or a note that says what was found.',
        stopRule: 'Anything would cost money or open a valve.',
      }
      write(
        `${folder}/MEMBER.md`,
        memberContractMarkdown(contract, slug).replace('can-execute: false', 'can-execute: true'),
      )
      write(`${folder}/MISSION.md`, memberMissionMarkdown(contract, slug))
      write(`${folder}/goals.json`, memberGoalsJson(slug, hired))
      write(`${folder}/lessons.md`, memberLessonsMarkdown(contract, slug))
      write(`${folder}/now.md`, `# Now\n\n- ${goal}\n`)
      write(dailyLogFile(folder, hired), memberInitialLogMarkdown(contract, slug, hired))
    }
    write('garden/nuvro/team/scout/goals.json', {
      schema: 'nuvro.member_goals.v1',
      member: 'scout',
      goals: [
        { id: 'goal-slugs', title: 'Keep slugs off the kale', status: 'active', experiments: [EXPERIMENT] },
      ],
    })
    write('garden/nuvro/pods/beds.json', {
      version: 1,
      slug: 'beds',
      name: 'The beds',
      lead: 'ada',
      members: ['basil'],
      verifier: 'scout',
      owns: ['Watering', 'Sowing dates'],
    })
    write(
      'garden/nuvro/features/frost-warning/idea.md',
      '# Frost warning\n\n> **Status:** planned\n\nA notice on the evening before a night below zero.\n',
    )
  },
  // Without the override, "Keep working" would start a job of the person's own Mac, which outlives the demo.
  start: () => ({ FAKE_WORK_STEP_MS: '2500', MEMBER_LAUNCH_AGENT_PLATFORM_OVERRIDE: 'linux' }),
}
