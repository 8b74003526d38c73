/**
 * The helper does one thing for each run: a JSON request on its input, where no process listing shows what is typed,
 * and a JSON reply as the last line of its output.
 */
import { spawn } from 'node:child_process'
import { jsonOf } from '../../base/json/json'

const HELPER_TIMEOUT_MS = 30_000

export interface HelperRequest {
  op: string
  [field: string]: unknown
}

export type RunHelper = (request: HelperRequest) => Promise<unknown>

export interface HelperRunnerNeeds {
  helperPath: string
  timeoutMs?: number
}

export const createHelperRunner =
  ({ helperPath, timeoutMs = HELPER_TIMEOUT_MS }: HelperRunnerNeeds): RunHelper =>
  request =>
    new Promise((resolve, reject) => {
      // Not a tied child: an app that it opens has to outlive it. It keeps the same limit on its own.
      const helper = spawn(helperPath)
      const timer = setTimeout(() => {
        helper.kill('SIGKILL')
        reject(new Error(`computer helper timed out after ${timeoutMs}ms`))
      }, timeoutMs)
      helper.on('error', error => {
        clearTimeout(timer)
        reject(error)
      })

      let output = ''
      let complaints = ''
      helper.stdout.setEncoding('utf8').on('data', text => {
        output += text
      })
      helper.stderr.setEncoding('utf8').on('data', text => {
        complaints = (complaints + text).slice(-2000)
      })
      helper.on('close', code => {
        clearTimeout(timer)
        const reply = jsonOf(output.trim().split('\n').at(-1)!)
        if (reply !== undefined) resolve(reply)
        else
          reject(new Error(`computer helper gave no answer (exit ${code}): ${complaints.trim().slice(-300)}`))
      })

      // If the helper doesn't read, its end or the timer tells.
      helper.stdin.on('error', () => {}).end(JSON.stringify(request))
    })
