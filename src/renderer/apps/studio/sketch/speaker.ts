import { SAMPLE_RATE } from './synthesiser'

export interface Speaker {
  /** Plays the samples once. Returns the function that stops the sound. */
  play(samples: Float32Array<ArrayBuffer>, onEnded: () => void): Promise<() => void>
  close(): void
}

/** The computer's default output, opened for the first sound. */
export function createSpeaker(): Speaker {
  let output: AudioContext | undefined
  return {
    async play(samples, onEnded) {
      if (!output || output.state === 'closed') output = new AudioContext()
      const audio = output
      await audio.resume()
      const buffer = audio.createBuffer(1, samples.length, SAMPLE_RATE)
      buffer.copyToChannel(samples, 0)
      const sound = new AudioBufferSourceNode(audio, { buffer })
      sound.onended = onEnded
      sound.connect(audio.destination)
      sound.start()
      return () => {
        sound.onended = null
        sound.stop()
      }
    },
    close() {
      void output?.close()
      output = undefined
    },
  }
}
