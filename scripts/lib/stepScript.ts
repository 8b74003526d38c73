/** Makes a program of a step of the feedback batch. */
import { runStep, type Step } from '../../src/lib/companyShape/steps/frame/step'
import { runScript } from './runScript'

export const runStepScript = (step: Step) =>
  runScript({ strict: false }, async ({ args, appPath, catchStop }) => {
    const { exitStatus, output } = await runStep(step, {
      args,
      cwd: process.cwd(),
      env: process.env,
      appPath,
      now: Date.now,
      writeError: text => process.stderr.write(text),
      catchStop,
    })
    console.log(output)
    return exitStatus
  })
