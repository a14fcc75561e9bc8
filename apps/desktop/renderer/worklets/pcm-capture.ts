// Runs on the audio thread: cuts the microphone's sound into frames of 100 ms for the
// page. A frame holds 16-bit samples in the byte order of the machines that browsers
// run on, the little one. After "stop" come what is left and then null.

declare const sampleRate: number;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: typeof AudioWorkletProcessor): void;

class OrvanePcmCapture extends AudioWorkletProcessor {
  readonly #frame = new Int16Array(Math.round(sampleRate / 10));
  #filled = 0;
  #isStopped = false;

  constructor() {
    super();
    this.port.onmessage = ({ data }) => {
      if (data !== "stop" || this.#isStopped) return;
      this.#isStopped = true;
      this.#flush();
      this.port.postMessage(null);
    };
  }

  process([input]: readonly (readonly Float32Array[])[]): boolean {
    if (this.#isStopped) return false;
    for (const sample of input?.[0] ?? []) {
      this.#frame[this.#filled] = Math.round(Math.max(-1, Math.min(1, sample)) * 32_767);
      this.#filled += 1;
      if (this.#filled === this.#frame.length) this.#flush();
    }
    return true;
  }

  #flush(): void {
    if (this.#filled === 0) return;
    const { buffer } = this.#frame.slice(0, this.#filled);
    this.#filled = 0;
    this.port.postMessage(buffer, [buffer]);
  }
}

registerProcessor("orvane-pcm-capture", OrvanePcmCapture);

export {};
