/** What the stand-ins of models answer the desktop orb: four choices, and a job for the first member of the team. */
export const ORB_PROMPT = 'You are the Orb for one project'

/** @param {string} prompt */
export function orbThought(prompt) {
  const member = /handoff\):\n- ([\w-]+)/.exec(prompt)?.[1]
  const moves = ['Water the beans', 'Order the seeds', 'Mend the fence', 'Plan the harvest']
  const said = /^Person says: (.*)/m.exec(prompt)?.[1] ?? ''
  return JSON.stringify({
    text: 'The beans come first. Everything else can wait a day.',
    basis: 'The notes say that the south bed has been dry since Monday.',
    choices: moves.map(label => ({ label, message: `${label} today` })),
    handoff: { member, title: said, instruction: `${said}, and note what you find.`, result: 'A short note' },
  })
}
