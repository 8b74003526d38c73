/** `member-cloud [--root <project>] --member <slug> run|ls|cat|status [words]`: a member's hands on its cloud computer. */
import { runMemberCloud } from '../src/lib/members/cloudHands/memberCloud'
import { runScript } from './lib/runScript'

runScript({ strict: false }, ({ args }) =>
  runMemberCloud(args, {
    nuvroBin: process.env.NUVRO_BIN || 'nuvro',
    write: text => process.stdout.write(text),
    fail: text => process.stderr.write(text),
  }),
)
