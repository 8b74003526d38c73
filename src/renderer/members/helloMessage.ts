import type { Message } from '../../types'

/** The first words of a teammate who was hired with nothing but a name. */
export const memberHelloMessage = (name: string): Message => ({
  id: `m_member_hello_${crypto.randomUUID()}`,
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
