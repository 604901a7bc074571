/** By this name the shell finds it in frames, too, which have no line to it. */
const world = globalThis as { sentForm?: { time: number; parts: FormData } }

/** Of a form that opens a window the browser tells everything but its files. */
export function noteSentForm() {
  addEventListener(
    'formdata',
    ({ formData }) =>
      void (world.sentForm = { time: performance.timeOrigin + performance.now(), parts: formData }),
    true,
  )
}
