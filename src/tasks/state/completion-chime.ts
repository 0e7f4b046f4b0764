const TONES = [
  { offset: 0, frequency: 1046.5, duration: 0.07 },
  { offset: 0.1, frequency: 1568, duration: 0.1 },
];
const SILENCE = 0.0001;
const VOLUME = 0.11;
const ATTACK = 0.006;

let soundStarted: Promise<unknown> | undefined;

/** Two short tones for a task ticked off. Silent wherever no sound can be made. */
export async function playCompletionChime() {
  try {
    // The first sound would hold the page still until the browser has started its sound service. Asking for the
    // devices starts it too, and lets the page go on meanwhile.
    soundStarted ??= navigator.mediaDevices?.enumerateDevices().catch(() => {});
    await soundStarted;
    const { AudioContext, webkitAudioContext } = window as typeof window & {
      webkitAudioContext?: typeof globalThis.AudioContext;
    };
    const Context = AudioContext ?? webkitAudioContext;
    if (!Context) return;
    const context = new Context();
    for (const { offset, frequency, duration } of TONES) {
      const start = context.currentTime + offset;
      const tone = context.createOscillator();
      const volume = context.createGain();
      tone.type = "sine";
      tone.frequency.value = frequency;
      volume.gain.setValueAtTime(SILENCE, start);
      volume.gain.exponentialRampToValueAtTime(VOLUME, start + ATTACK);
      volume.gain.exponentialRampToValueAtTime(SILENCE, start + duration);
      tone.connect(volume).connect(context.destination);
      tone.start(start);
      tone.stop(start + duration);
    }
    setTimeout(() => void context.close().catch(() => {}), 350);
  } catch {
    // A refused sound is no reason to keep a task open.
  }
}
