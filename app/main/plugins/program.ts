/**
 * Runs one plug-in, named by its file, in a process of its own: what it changes in its surroundings, and its end,
 * stay here. The client sends it calls and gets their results, and what the plug-in tells by itself.
 */
import { errorText } from '#constant/errorText'
import { loadPlugin } from './loadPlugin'
import type { PluginCall, PluginMessage } from './messages'

const file = process.argv[2] ?? ''
const say = (message: PluginMessage) => void process.send?.(message)

const loading = loadPlugin(file)
// each call says it
loading.catch(() => {})

process.on('message', async ({ id, name, values, hears }: PluginCall) => {
  try {
    const plugin = await loading
    const run = plugin[name]
    if (typeof run !== 'function') throw new Error(`${name} is not offered`)
    const given = hears ? [...values, (heard: unknown) => say({ heard })] : values
    say({ id, result: (await run.apply(plugin, given)) as unknown })
  } catch (error) {
    say({ id, error: errorText(error) })
  }
})
process.on('disconnect', () => process.exit())
