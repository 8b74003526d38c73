#!/usr/bin/env node
// `uv`, `ffmpeg` and `yt-dlp` are links to this file.
import { spawn } from 'node:child_process'
import { basename } from 'node:path'
import { note, script } from './script.js'

const [, link, ...args] = process.argv
const { lacks, stubborn, videos = ['jfKfPfyJRdk|Quiet piano | for work|3600'] } = script()

const become = (command, words) =>
  spawn(command, words, { stdio: 'inherit' }).on('exit', status => process.exit(status ?? 1))

const programs = {
  /** As the real one, it stays the parent of what it runs. */
  uv() {
    const replay = args.findIndex(word => word.endsWith('noise_replay.py'))
    if (replay >= 0) return lacks ? process.exit(2) : become('python3', args.slice(replay))
    const run = args.slice(args.indexOf('mlx-whisper') + 1)
    const asked = { '--version': 'uv', python: 'python' }[args[0]] ?? (run[0] === 'python' && 'whisper')
    if (asked) process.exit(asked === lacks ? 2 : 0)
    if (stubborn) for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
    become(process.execPath, run)
  },
  ffmpeg() {
    const lines = [
      ...['AVFoundation video devices:', '[0] FaceTime HD Camera'],
      ...['AVFoundation audio devices:', '[0] MacBook Pro Microphone', '[1] Desk Microphone'],
    ]
    for (const line of lines) console.error(`[AVFoundation indev @ 0x14b604a40] ${line}`)
    console.error('[in#0 @ 0x600003d5c000] Error opening input: Input/output error')
    process.exitCode = 251
  },
  'yt-dlp'() {
    if (videos === 'hangs') setTimeout(() => {}, 120_000)
    else console.log(videos.join('\n'))
  },
}

note(basename(link), args)
programs[basename(link)]()
