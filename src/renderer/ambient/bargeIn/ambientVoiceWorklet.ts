/** Runs on the audio thread. Only a loudness leaves it, never sound. */

declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void

const BLOCK_SAMPLES = 1024

class AmbientVoiceMeter extends AudioWorkletProcessor {
  private squares = 0
  private count = 0

  process(inputs: Float32Array[][]): boolean {
    for (const sample of inputs[0]?.[0] ?? []) {
      this.squares += sample * sample
      this.count++
    }
    if (this.count >= BLOCK_SAMPLES) {
      this.port.postMessage(Math.sqrt(this.squares / this.count))
      this.squares = this.count = 0
    }
    return true
  }
}

registerProcessor('ambient-voice-meter', AmbientVoiceMeter)
