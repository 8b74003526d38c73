/** What makes a tick a keep-working run. The confirmation stands for the one that the person gave with the switch. */
export const keepWorkingArguments = (
  { agent, model }: { agent: string | null; model: string | null },
  maxWallSeconds: number,
): string[] => [
  ...['--execute', '--confirm-autonomy-policy', '--keep-working', '--max-wall', String(maxWallSeconds)],
  ...(agent ? ['--agent', agent] : []),
  ...(model ? ['--model', model] : []),
]
