/** Once the next frame is on its way to the screen; in a hidden window, not before that is shown. */
export const nextFrame = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)))
