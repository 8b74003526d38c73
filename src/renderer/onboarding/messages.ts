/** What Nuvro says by itself, before any engine is asked. The beginning of a message's id tells which one it is. */
import type { Attachment, Backend, Message } from '../../types'
import { cleanOnboardingText, isNamed, type OnboardingProfile } from './onboardingProfile'

const FIRST_RUN = 'first_run_'
const PROJECT_START = 'project_start_'
const SIGN_IN = 'talk_first_signin_'
const PROJECT_QUESTION = 'What do you want it to become?'

export const isFirstRunGreeting = (message: Message | undefined): boolean =>
  !!message?.id.startsWith(FIRST_RUN)
export const isProjectWelcome = (message: Message | undefined): boolean =>
  !!message?.id.startsWith(PROJECT_START)
export const isSignInPrompt = (message: Message | undefined): boolean => !!message?.id.startsWith(SIGN_IN)

export const nuvroSays = (text: string, more: Partial<Message> = {}): Message => ({
  id: crypto.randomUUID(),
  role: 'assistant',
  createdAt: Date.now(),
  text,
  ...more,
})

export const personSays = (text: string, attachments: Attachment[] = []): Message =>
  nuvroSays(text, { role: 'user', ...(attachments.length > 0 && { attachments }) })

export function greetingFor(profile: Pick<OnboardingProfile, 'name'>): string {
  const name = cleanOnboardingText(profile.name)
  return isNamed(name) ? `Hi ${name}. I'm Nuvro.` : "Hi. I'm Nuvro."
}

export const buildFirstRunThreadSeed = (profile: OnboardingProfile): Message[] => [
  nuvroSays(greetingFor(profile), { id: `${FIRST_RUN}${Date.now()}` }),
]

export const projectStartMessage = (name: string): Message =>
  nuvroSays(`Hi, I'm Nuvro. ${shortName(name) || 'Your project'} is ready.\n\n${PROJECT_QUESTION}`, {
    id: `${PROJECT_START}${Date.now()}`,
    serverOptions: [
      { id: 'project-start-site', label: 'A website', message: 'I want this project to become a website.' },
      {
        id: 'project-start-research',
        label: 'Research for me',
        message: 'I want to use this project to research something and keep the notes here.',
      },
      {
        id: 'project-start-tracker',
        label: 'Keep track of my work',
        message: 'I want this project to keep track of my work and what to do next.',
      },
    ],
  })

/** Goes to the engine beside the person's answer to the welcome above. */
export const projectStartInstruction = (name: string): string =>
  [
    `The person just created a new, empty project called ${shortName(name) || 'this project'}, and this is their first answer to "${PROJECT_QUESTION}".`,
    'They may not be technical: talk in plain words, and do not mention MAP.md, TODO, backlog, scaffold, "nuvro init" or file names unless they ask.',
    'Respond to what they want, then ask one short question that leads to a first concrete step; when the work sounds like it will repeat, say that a teammate can be hired to own it.',
    `As soon as the project's purpose is known, write it as one plain sentence under a "## What this project is for" heading at the top of "nuvro/MAP.md", so that every later chat starts from it, and mention that in one short line.`,
  ].join(' ')

const SIGN_IN_TEXT = [
  'Chatting with Nuvro needs an account so it can run on our servers.',
  'Got it. I queued that.',
  'A quick sign in lets me think in the cloud. Stay here and I send your message right after.',
].join('\n\n')

/** With `text`, it also offers to look around first. */
export const talkFirstSignInMessage = (backend: Backend, text?: string): Message =>
  nuvroSays(text || SIGN_IN_TEXT, {
    id: `${SIGN_IN}${Date.now()}`,
    setup: { backend, action: 'sign-in', ...(text && { lookAround: true }) },
  })

const shortName = (name: string): string => name.trim().slice(0, 80)
