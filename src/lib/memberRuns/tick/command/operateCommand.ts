/** From a command line to a tick, and from its end to what is printed. What is refused here leaves no file. */
import { join, resolve } from 'node:path'
import { readSettings } from '../../../application/settings'
import { messageOf } from '../../../base/errors'
import { pathExistsAsync } from '../../../base/files/fileProbes'
import { createFileQueue } from '../../../base/files/fileQueue'
import { createGit } from '../../../base/process/git'
import { scriptPathIn } from '../../../base/process/scriptLauncher'
import { shellQuote } from '../../../base/text/shellQuote'
import { memberProfilePath } from '../../../members/memberFiles'
import { createCliLocation } from '../../../productCli/cliLocation'
import { quietGitEnv } from '../../../security/folderTrust/quietGit'
import { createTrustedFolders } from '../../../security/folderTrust/trustedFolders'
import { pruneDaily } from '../../../teamHub/loop/pruneReceipts'
import { createActiveWorker } from '../../lanes'
import { usualEngine } from '../../lanes/findProgram'
import { type HandoffRequest, readHandoffRequest } from '../../lanes/handoffRequest'
import { selectRepoRootForMember } from '../../projectPaths'
import { OPERATE_SCHEMA } from '../../receipt/payload'
import { tickReceiptName } from '../../receipt/tickReceipt'
import { createScoreStep } from '../../score/scoreStep'
import { createRunNuvro } from '../../wake/runNuvro'
import { runTick } from '../runTick'
import { resolveBrain } from './brain'
import { isTickSlug, readCommandLine, USAGE } from './commandLine'
import { watchInterruption } from './interruption'
import { readMemberFrontmatterConfig, rosterPickForMember } from './memberDefaults'
import { readOptions } from './options'

export interface OperateProcess {
  args: string[]
  env: NodeJS.ProcessEnv
  cwd: string
  home: string
  /** The application folder. */
  appPath: string
  /** Aborted by a signal from outside. */
  stop: AbortSignal
}

/** Answers the exit status. */
export async function operateCommand({
  args,
  env,
  cwd,
  home,
  appPath,
  stop,
}: OperateProcess): Promise<number> {
  const worker = createActiveWorker()
  const finishFirst = watchInterruption(stop, worker)
  const line = readCommandLine(args)
  const { member } = line
  if (line.has('--help') || line.has('-h')) {
    console.log(USAGE)
    return 0
  }
  if (!isTickSlug(member))
    return refuse('Member name must be a local slug: letters, numbers, dots, underscores, or dashes.')

  const root = selectRepoRootForMember(member, { cwd, appPath })
  const options = readOptions(line, env)
  const frontMatter = await readMemberFrontmatterConfig(root, member)
  const isTrusted = await createTrustedFolders({ home, ...createFileQueue() }).isTrusted(root)
  const askRoster = () => rosterPickForMember({ root, isTrusted }, member)
  const usualAgent = await usualEngine({ env, home, appPath })
  const { brain, engineLine } = resolveBrain({ line, env, frontMatter, askRoster, usualAgent })
  console.error(engineLine)

  let handoff: HandoffRequest | null
  try {
    handoff = await readHandoffRequest(options.handoffFile, member)
  } catch (error) {
    const blocked_reason = `Could not read the handoff: ${messageOf(error)}`
    const outcome = { ok: false, status: 'failed', reason: 'handoff_unreadable', blocked_reason }
    if (options.json) console.log(JSON.stringify({ schema: OPERATE_SCHEMA, member, ...outcome }))
    return refuse(blocked_reason)
  }
  if (!(await pathExistsAsync(memberProfilePath(root, member))))
    return refuse(
      `Member "${member}" not found at nuvro/team/${member}/MEMBER.md\nRun: nuvro member create ${member}`,
    )

  const { nuvroCliCheckout } = readSettings(env)
  const location = createCliLocation({ env, appFolder: appPath, nuvroCliCheckout })
  const git = createGit(() => env, { runsItsPrograms: isTrusted })
  const quietEnv = isTrusted ? env : { ...env, ...(await quietGitEnv(git, root, env)) }
  const runNuvro = createRunNuvro({
    root,
    env: quietEnv,
    location,
    nuvroBin: options.nuvroBin || location.nuvroCliBin(),
  })
  const start = new Date()
  const usualReceipt = join(root, 'nuvro/runs', tickReceiptName(member, start))
  const script = shellQuote(scriptPathIn(appPath, 'member-operate'))

  const { payload, lines } = await runTick(
    {
      root,
      member,
      options,
      handoff,
      mode: options.execute ? 'execute' : 'dry_run',
      mayWrite: options.execute && !options.liveProof,
      startedAt: start.toISOString(),
      receiptPath: resolve(cwd, options.receiptPath ?? usualReceipt),
      rerunCommand: `node ${script} ${member} --execute --confirm-autonomy-policy`,
      env: quietEnv,
      home,
      appPath,
      isTrusted,
      git,
      scoreStep: createScoreStep({
        git,
        env,
        isTrusted,
        telemetryPath: join(home, '.tarquen/telemetry.jsonl'),
      }),
      runNuvro: (label, toolArgs) => finishFirst(runNuvro(label, toolArgs)),
      worker,
      finishFirst,
    },
    brain,
  )
  if (options.json) console.log(JSON.stringify(payload, null, 2))
  else for (const text of lines.filter(Boolean)) console.log(text)
  // A teammate who keeps working may be the only one who leaves receipts here.
  if (options.execute) await pruneDaily(root, git)
  return payload.ok ? 0 : 1
}

function refuse(why: string): number {
  console.error(why)
  return 1
}
