/** How a teammate who was hired with nothing but a name becomes someone. */
import type { Message } from '../../../types'

const HELLO = 'm_member_hello_'

export const isHelloMessage = (message: Message | undefined): boolean => !!message?.id.startsWith(HELLO)

export const memberHelloMessage = (name: string): Message => ({
  id: `${HELLO}${crypto.randomUUID()}`,
  role: 'assistant',
  createdAt: Date.now(),
  text: `Hi, I'm ${name}. I just joined your team.\n\nBefore I start, tell me in your own words: what do you want me to take off your plate?`,
  serverOptions: [
    {
      id: 'member-setup-inbox',
      label: 'Keep my inbox under control',
      message:
        'I want you to keep my inbox under control: sort what came in, draft replies, and flag only what needs me.',
    },
    {
      id: 'member-setup-code',
      label: 'Build and fix things here',
      message:
        'I want you to build and fix things in this project, and show me proof that each change works.',
    },
    {
      id: 'member-setup-research',
      label: 'Research and brief me',
      message: 'I want you to research the topics I care about and brief me on what actually matters.',
    },
  ],
})

/** Goes to the engine before the person's answer to the hello. */
export const memberFirstMeetingPrompt = (name: string, slug: string): string =>
  [
    `You are ${name}, and you just joined this team.`,
    `Quietly read your own folder first: nuvro/team/${slug}/MEMBER.md, MISSION.md, goals.json, lessons.md, and logs/. They were just created and still hold placeholder text like "To be defined".`,
    'This conversation is how you become someone. Nothing you learn here survives unless you write it into your folder, because your next work session starts from those files with no memory of this chat.',
    'You already greeted me and asked what I want you to take off my plate. My answer is at the end of this message. React to it like a sharp new hire on day one, not a form, then ask the next real question. One question at a time, plain words: what outcome I actually want, how we will know it worked, what you should never touch.',
    'As soon as you know enough, replace the placeholders: in MEMBER.md set the frontmatter role and description plus the Mission, Scope, Proof Standard, and Stop Rule sections; MISSION.md keeps a "## North Star" section with one concrete line, or you will not be able to pick your own goals later; add your first goal to goals.json in its existing shape (schema nuvro.member_goals.v1, read before writing, fields id, title, status "active", cadence "manual", why, acceptance).',
    "Append one short entry to today's file in logs/ when the job is agreed. Mention in passing what you wrote down, in one line, never as a file dump. Do not touch now.md; Nuvro generates it.",
    'If something I say conflicts with something I said earlier, say so.',
  ].join(' ')
