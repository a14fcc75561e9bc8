// The microphone, and the worklet that hears it. The page's policy admits scripts from
// the application's own origin alone, so the worklet is a file of its own there.

import captureScript from "../../worklets/pcm-capture.ts?worker&url";

const SAMPLE_RATE = 16_000;

interface AudioListeners {
  /** 16-bit samples; null after the last frame. */
  readonly onFrame: (bytes: ArrayBuffer | null) => void;
  /** The microphone went away. */
  readonly onLost: () => void;
}

export interface AudioGraph {
  readonly microphone: MediaStream;
  readonly listen: (listeners: AudioListeners) => void;
  /** Asks for the frame that has begun, and the end. */
  readonly finish: () => void;
  readonly release: () => void;
}

export async function openAudioGraph(): Promise<AudioGraph> {
  const microphone = await navigator.mediaDevices.getUserMedia({
    audio: { channelCount: 1 },
    video: false,
  });
  const tracks = microphone.getTracks();
  const released = new AbortController();
  let context: AudioContext | undefined;
  let capture: AudioWorkletNode | undefined;
  const release = () => {
    released.abort();
    if (capture) capture.port.onmessage = null;
    capture?.disconnect();
    for (const track of tracks) track.stop();
    // One that is closed already is as good.
    context?.close().catch(() => undefined);
  };

  try {
    context = new AudioContext({ sampleRate: SAMPLE_RATE });
    await context.audioWorklet.addModule(captureScript);
    capture = new AudioWorkletNode(context, "orvane-pcm-capture", {
      numberOfInputs: 1,
      numberOfOutputs: 1,
      outputChannelCount: [1],
      channelCount: 1,
      channelCountMode: "explicit",
      channelInterpretation: "speakers",
    });
    // Only what leads to the speakers runs; nobody should hear it.
    const silence = new GainNode(context, { gain: 0 });
    context.createMediaStreamSource(microphone).connect(capture);
    capture.connect(silence).connect(context.destination);
    await context.resume();
  } catch (error) {
    release();
    throw error;
  }

  const { port } = capture;
  return {
    microphone,
    listen({ onFrame, onLost }) {
      port.onmessage = ({ data }) => onFrame(data);
      for (const track of tracks)
        track.addEventListener("ended", onLost, { signal: released.signal });
    },
    finish: () => port.postMessage("stop"),
    release,
  };
}
