import { expect, test } from 'vitest'
import { cursorNuvroToolIntent } from './toolIntent'

const flagsOf = (message: string, internalBuild = false) =>
  Object.entries(cursorNuvroToolIntent(message, { internalBuild }))
    .flatMap(([flag, isSet]) => (isSet ? flag : []))
    .join(' ')

const MESSAGES = {
  calendar: [
    "what's on my calendar tomorrow?",
    'call the plumber',
    'the Acme meeting',
    'May I have some free time?',
    'book Alice tomorrow',
    'calendar for Sam',
    "how's my week looking",
    'do i have a dentist appointment at 3',
    'where is lunch today',
    'block 30 min at 2pm',
    'anything on 3/14?',
    'who am i meeting friday',
  ],
  skills: [
    'which skill handles calendar invites',
    'slack',
    'show me all skills',
    'run the pdf-search',
    'what does acme:deploy do?',
    'Use the humanizer!',
    'open figma please',
    'the memory tool',
    'where is the skill.md file',
    ' /deploy now',
  ],
  integrations: ['is slack connected?'],
  tasks: [
    'I need to finish this task',
    'tasks?',
    'trq-42',
    "what's next for nuvro",
    'what do i need to do tomorrow',
  ],
  'calendar integrations skills tasks': ['TRQ-1: with my connections and plugins, am i free'],
  '': [
    '',
    'fix the event handler in the calendar view tomorrow',
    'Book Alice tomorrow',
    'book alice tomorrow',
    'calendar for me',
    "don't create any tasks, just list the changes",
    'my nuvro-task-context',
    'run npm-build',
    'run pdx-search on package.json',
    'who is on deck',
    'a good memory',
    '/desktop-release',
  ],
}

test.each(Object.entries(MESSAGES).flatMap(([flags, messages]) => messages.map(message => [message, flags])))(
  '"%s" asks for [%s]',
  (message, flags) => expect(flagsOf(message)).toBe(flags),
)

test.each(['/desktop-release', 'run desktop-release', 'explain desktop release'])(
  '"%s" names a skill of internal builds only',
  message => expect([flagsOf(message, true), flagsOf(message)]).toEqual(['skills', '']),
)
