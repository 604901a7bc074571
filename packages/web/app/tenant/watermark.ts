import { notBuiltWork } from '#common/notBuilt'

/** Draws the tenant's watermark over the main view, or takes it away. */
export const drawWatermark = (): Promise<void> => notBuiltWork('drawWatermark')
