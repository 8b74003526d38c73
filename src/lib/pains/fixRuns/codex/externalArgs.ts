export interface TurnOptions {
  model?: string
  effort: string
  prompt: string
}

const EFFORT = /^model_reasoning_effort=(["']?)(none|minimal|low|medium|high|xhigh|max)\1$/

/** Accepts only the few Codex arguments that the fleet uses. Any other could extend what the builder may do. */
export function parseExternalArgs(args: readonly string[]): TurnOptions {
  const rest = [...args]
  const words: string[] = []
  const options: Omit<TurnOptions, 'prompt'> = { effort: 'high' }
  for (let arg = rest.shift(); arg !== undefined; arg = rest.shift()) {
    if (arg === '--model' || arg === '-m') {
      options.model = rest.shift()
      if (!options.model) throw new Error('Missing Codex model')
    } else if (arg === '--config' || arg === '-c') {
      const effort = EFFORT.exec(rest.shift() ?? '')?.[2]
      if (!effort) throw new Error('Only model_reasoning_effort config is supported')
      options.effort = effort
    } else if (arg.startsWith('-')) throw new Error(`Unsupported native Codex argument: ${arg}`)
    else words.push(arg)
  }
  const prompt = words.join(' ').trim()
  if (!prompt) throw new Error('Missing native Codex prompt')
  return { ...options, prompt }
}
