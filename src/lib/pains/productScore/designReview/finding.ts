export const SEVERITIES = ['critical', 'warn', 'info'] as const
export type Severity = (typeof SEVERITIES)[number]

const SEVERITY_OF_RULE = {
  'scan-empty': 'critical',
  'no-all-caps': 'critical',
  'use-color-token': 'warn',
  'foreign-accent': 'info',
  'no-pure-bw': 'warn',
  'glass-density': 'info',
  'gradient-density': 'info',
  'show-dont-explain': 'warn',
} satisfies Record<string, Severity>

export type Finding = ReturnType<typeof finding>

export const finding = (
  rule: keyof typeof SEVERITY_OF_RULE,
  { file, line }: { file: string; line: number },
  message: string,
  details: { snippet?: string; count?: number; files?: number; filesScanned?: number },
) => ({ rule, severity: SEVERITY_OF_RULE[rule], file, line, message, ...details })
