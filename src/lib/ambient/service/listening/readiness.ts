/** Whether this Mac can run the listener. Probes only locally: a start downloads nothing. */

export const WITH_TRANSCRIBER = ['--python', '3.12', '--with', 'mlx-whisper']

const PROBE =
  "import platform, sys; assert sys.version_info[:2] == (3, 12); assert platform.machine() == 'arm64'; import mlx_whisper"

const CHECKS: [args: string[], otherwise: string][] = [
  [['--version'], 'Ambient cannot find uv. Install it with: brew install uv'],
  [
    ['python', 'find', '--no-python-downloads', '3.12'],
    'Ambient needs Python 3.12. Install it with: uv python install 3.12',
  ],
  [
    ['run', '--offline', ...WITH_TRANSCRIBER, 'python', '-c', PROBE],
    'Ambient cannot load mlx-whisper. Prepare it online with: uv run --python 3.12 --with mlx-whisper python -c "import mlx_whisper"',
  ],
]

export interface RuntimeCheck {
  /** Fails unless the program ends well. */
  run(command: string, args: string[]): Promise<unknown>
  arch: string
}

/** Fails with a sentence on what the person can do. */
export async function checkAmbientPythonRuntime({ run, arch }: RuntimeCheck): Promise<void> {
  if (arch !== 'arm64')
    throw new Error('Ambient needs Apple silicon. Open Nuvro on an Apple-silicon Mac without Rosetta.')
  for (const [args, otherwise] of CHECKS)
    await run('uv', args).catch(() => {
      throw new Error(otherwise)
    })
}
