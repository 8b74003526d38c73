/** What the person says to open a one-on-one: about continuous work for a teammate in setup, else about how things go. */
export const oneOnOnePrompt = (name: string, setup: boolean): string =>
  setup
    ? `Let's set up continuous work, ${name}. Ask me one question at a time to define your mission, permitted actions, work engine, and what counts as useful progress. We want evidence-backed improvements, clear documentation when it helps, thoughtful feature suggestions, and scoped coordination with teammates. Rest when no worthwhile next step remains. Show me the proposed setup and wait for my approval before changing your permissions or starting background work.`
    : `Let's have a one-on-one, ${name}. Tell me what is working, where you are blocked, and what support would help you do useful work next pomodoro. Ground your answers in our actual work, and distinguish evidence from guesses. Ask me one question at a time so we can agree on a clear next step.`
