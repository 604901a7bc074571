/** Once the next frame is on its way to the screen. */
export const nextFrame = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)))
