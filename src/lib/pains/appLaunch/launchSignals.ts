/**
 * Finds the lines of a script that would open the application, whatever the script declares. The application opens
 * through its own launchers, or through Electron, whose API its shell shares.
 */
export interface ScanOptions {
  /** Paths of scripts that are known to open the application. */
  launchers?: string[]
  /** Names of package scripts that run a launcher. */
  scriptRunnerLaunchers?: string[]
  shell?: boolean
}

interface Rule {
  sign: { test(line: string): boolean }
  reason: string
}

const OPEN_APP = /\bopen\s+-a\s+["']?(Nuvro|Electron)/
const OWN_LAUNCHER = /\b(dist\/main\.js|tools\/(start|dev)\.mjs)\b/
const STARTS_PROCESSES = /\b(spawn|execFile|exec)(Sync)?\(/
const RUN_LIKE = /\b(spawn|exec|fork|run|launch)\w*\(|(["'`])node\2|process\.execPath/
const COMMENT = /^\s*(\/\/|\*|#)/

/** Ways for a script to start the runtime without the guard. */
export const DIRECT_BINARY: Rule[] = [
  {
    sign: /["'`]\.bin["'`]\s*,.{0,80}["'`]electron(\.cmd)?["'`]/,
    reason: "builds the runtime's shim path itself",
  },
  { sign: /node_modules\/\.bin\/electron\b/, reason: 'names the shim path itself' },
  {
    sign: /(?<!\}\s*=\s*)\brequire\((?:[^"'`]*["'`][^"'`]*node_modules\/electron["'`]|.*join\(.*["'`]node_modules\/electron["'`]\s*\))\s*\)(?!\s*[.[])/,
    reason: 'loads the runtime package by path',
  },
  {
    sign: /(createRequire\(.*\)|\.resolve)\(\s*["'`]electron["'`]\s*[,)]/,
    reason: 'resolves the runtime executable itself',
  },
  { sign: /\b_?electron\.launch\(/, reason: 'starts the runtime through the automation library' },
  { sign: /\bnpx\b.{0,24}["'`\s]electron(?![\w-])/, reason: 'starts the runtime through npx' },
  {
    sign: /\b((spawn|execFile|exec)(Sync)?|fork)\(\s*["'`]electron(mon)?\b/,
    reason: 'starts the runtime from PATH',
  },
  {
    sign: /\b((spawn|execFile)(Sync)?|launch)\(\s*require\(\s*["'`]electron["'`]\s*\)/,
    reason: "starts the package's value itself",
  },
]

const SHELL_RULES: Rule[] = [
  {
    sign: anyOf(
      /\bnpx\s+electron(?![\w-])|\.bin\/electron|(^|[\s;&|])electron(mon)?\s+\.(\s|$)/,
      OWN_LAUNCHER,
    ),
    reason: 'starts the runtime',
  },
  { sign: OPEN_APP, reason: 'opens the app' },
]

const IMPORT_RULES: Rule[] = [
  { sign: { test: bareRuntimeImport }, reason: 'takes the runtime executable from the runtime package' },
  { sign: /\bruntime(Binary|Shim)\(/, reason: 'starts the runtime through the launch guard' },
]

/** Matters only if the script starts processes. */
const PROCESS_RULES: Rule[] = [
  {
    sign: /["'`]Contents["'`]\s*,\s*["'`]MacOS["'`]|Contents\/MacOS\/(Nuvro|Electron)\b/,
    reason: "names a built app's executable",
  },
  {
    sign: /\bdelete\s+[\w.]+(\.|\[["'`])ELECTRON_RUN_AS_NODE/,
    reason: 'boots the runtime as an application instead of in plain script mode',
  },
]

const WINDOW_RULES: Rule[] = [
  { sign: /headless:\s*false/, reason: 'opens a visible browser' },
  {
    sign: anyOf(OPEN_APP, /["'`]open["'`]\s*,\s*\[\s*["'`]-a["'`]\s*,\s*["'`][^"'`]*(Nuvro|Electron)/),
    reason: 'opens the app with open -a',
  },
  {
    sign: whenRunLike(/app-driver(\.[cm]?[jt]s)?["'`]|npm run app-driver/),
    reason: 'drives the app with app-driver',
  },
  {
    sign: whenRunLike(
      /\belectronmon\b|["'`]run["'`]\s*,\s*["'`](dev|start)["'`]|["'`]npm (run )?(dev|start)\b/,
    ),
    reason: 'starts the dev app',
  },
  { sign: whenRunLike(OWN_LAUNCHER), reason: "starts the app's main script" },
]

/** One text per finding: "line 12: opens a visible browser". */
export function appLaunchSignals(script: string, options: ScanOptions = {}): string[] {
  const rules = options.shell
    ? SHELL_RULES
    : [
        ...DIRECT_BINARY,
        ...IMPORT_RULES,
        ...(STARTS_PROCESSES.test(script) ? PROCESS_RULES : []),
        ...WINDOW_RULES,
        ...launcherRules(options),
      ]
  return script
    .split('\n')
    .flatMap((line, index) =>
      COMMENT.test(line)
        ? []
        : rules.filter(({ sign }) => sign.test(line)).map(({ reason }) => `line ${index + 1}: ${reason}`),
    )
}

/** The package's default value is the path of its executable; importing some of its members is harmless. */
export function bareRuntimeImport(line: string): boolean {
  return /(?<!\}\s*=\s*)\brequire\(\s*["'`]electron["'`]\s*\)(?!\s*[.[])/.test(line)
}

function launcherRules({ launchers = [], scriptRunnerLaunchers = [] }: ScanOptions): Rule[] {
  const rule = (what: string, spellings: string[]): Rule => ({
    sign: {
      test(line) {
        const plain = line.replaceAll('"', "'").replace(/\s*,\s*/g, ',')
        const runsSomething = RUN_LIKE.test(line) || /script:\s*["'`]/.test(line)
        return runsSomething && spellings.some(spelling => plain.includes(spelling))
      },
    },
    reason: `runs ${what}, which opens the app`,
  })
  return [
    ...launchers
      .map(path => path.replace(/^scripts\//, ''))
      .map(name => rule(name, [`scripts/${name}`, `'${name}'`, `./${name}`])),
    ...scriptRunnerLaunchers.map(name => rule(`npm run ${name}`, [`npm run ${name}`, `'run','${name}'`])),
  ]
}

function anyOf(...signs: RegExp[]): Rule['sign'] {
  return { test: line => signs.some(sign => sign.test(line)) }
}

function whenRunLike(sign: RegExp): Rule['sign'] {
  return { test: line => RUN_LIKE.test(line) && sign.test(line) }
}
