import Thinking from './Thinking'

export const Beginning = () => <Thinking startedAt={Date.now()} />
export const LongWait = () => <Thinking label="Reading the project" startedAt={Date.now() - 83_000} />
