export interface WorldPersona {
  id: string
  label: string
  acknowledgement: string
  /** What such a person might want off their plate. */
  goals: readonly string[]
}

const company = {
  id: 'company',
  label: 'I run a company',
  acknowledgement: 'A lot lands on your desk, then.',
  goals: ['Write my investor update', 'Plan my week', 'Find my next customers'],
}
const coding = {
  id: 'coding',
  label: 'I write code',
  acknowledgement: 'Then we speak the same language.',
  goals: ['Track down a bug', 'Plan my next feature', 'Write release notes'],
}
const maker = {
  id: 'maker',
  label: 'I make things',
  acknowledgement: 'Let’s keep your time for the making.',
  goals: ['Outline my next piece', 'Plan a launch', 'Write to a client'],
}
const team = {
  id: 'team',
  label: 'I lead a team',
  acknowledgement: 'Plenty of people count on you, then.',
  goals: ['Write the weekly update', 'Prepare my one-on-ones', 'Sort out our priorities'],
}
const other = {
  id: 'other',
  label: 'A bit of everything',
  acknowledgement: 'I like the sound of that.',
  goals: ['Plan my week', 'Draft a hard email', 'Research something'],
}

export const WORLD_PERSONAS: readonly WorldPersona[] = [company, coding, maker, team, other]

/** The first match wins: who "runs a software company" is a founder before a programmer. */
const BY_WORDS: readonly [RegExp, WorldPersona][] = [
  [
    /\b(?:teams?|staff|employees|people|crew|agency|firm|studio|manage|managers?|managing|lead|leading|ops|operations)\b/,
    team,
  ],
  [/\b(?:company|startup|founder|cofounder|business|ceo)\b/, company],
  [/\b(?:code|coding|engineer|developer|dev|software|programmer)\b/, coding],
  [/\b(?:make|design|designer|write|writer|artist|music|creator|content)\b/, maker],
  [/\b(?:run|running|own|owner)\b/, team],
]

export function worldPersona(answer: string): WorldPersona {
  const said = answer.trim().toLowerCase()
  const named = WORLD_PERSONAS.find(({ id, label }) => said === id || said === label.toLowerCase())
  return named ?? BY_WORDS.find(([words]) => words.test(said))?.[1] ?? other
}
