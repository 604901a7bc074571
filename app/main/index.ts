/*
 * Starts the client without a local service of its own beside it.
 */
import { launch } from '#main/launch'

await launch()
