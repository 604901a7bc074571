/**
 * Holds the tables that set up encoders and picture quality for casting. `codecPreferences` picks
 * the list of encoders by platform, and any platform other than `darwin` gets the Windows one.
 * `sceneDefinitions` is worked out once at load, by joining each row of `rates` with the sizes in
 * `widths`.
 */
interface Parameter {
  para: string
  value: string | number
  value2?: string
}

const encoder = (codec_name: string, score: number, ...paras: Parameter[]) => ({ codec_name, score, paras })
const forLatency: Parameter[] = [
  { para: 'usage', value: 'lowlatency' },
  { para: 'quality', value: 'speed' },
]
const preset: Parameter = { para: 'preset', value: 'p1', value2: 'll' }
const tune: Parameter = { para: 'tune', value: 'ull' }

const windowsEncoders = [
  encoder('h264_amf', 1, ...forLatency),
  encoder('h264_nvenc', 90, preset, tune),
  encoder(
    'h264_qsv',
    99,
    { para: 'preset', value: 'veryfast' },
    { para: 'profile', value: 'high' },
    { para: 'async_depth', value: 1 },
    { para: 'bitrate_limit', value: 1 },
    { para: 'low_delay_brc', value: 1 },
  ),
  encoder('h264_mfx', 1),
]
const macEncoders = [
  encoder('h264_amf', 99, ...forLatency),
  encoder('h264_nvenc', 100, preset, tune),
  encoder('qsv_h264', 99),
]

/** Which encoders of the computer the plug-in prefers, and how it sets them. */
export const codecPreferences = (platform: NodeJS.Platform) => ({
  codecs_ext_para: platform === 'darwin' ? macEncoders : windowsEncoders,
})

/**
 * The position in this list is the tier that finds the numbers in `rates`, so a size moved here
 * needs its pairs moved there, too.
 */
const widths = [
  { width: 1918, height: 1078, min_width: 0, min_height: 0 },
  { width: 1920, height: 1080, min_width: 1918, min_height: 1078 },
  { width: 2560, height: 1440, min_width: 1922, min_height: 1082 },
  // not 3840: the receivers know this one
  { width: 3940, height: 2160, min_width: 2562, min_height: 1442 },
]

/** Bit rate and frames per second for each of the widths. */
const rates = [
  [1024, 15, 2000, 15, 3000, 15, 4000, 15],
  [3000, 30, 4500, 30, 4000, 15, 5000, 15],
  [4000, 60, 8000, 60, 6000, 30, 8000, 30],
]

/**
 * Scene 1 at tier 2, which is 2560 by 1440, reads entries 4 and 5 of its row: bit rate 4000 and 15
 * frames per second. A further size needs two more numbers in each row, because the `!` would hide
 * a missing one from the type check.
 */
export const sceneDefinitions = {
  scene_define: rates.map((scene, scene_id) => ({
    scene_name: '',
    scene_id,
    scene_encoder_config: widths.map((size, tier) => ({
      codec: 1,
      ...size,
      bitrate: scene[tier * 2]!,
      framerate: scene[tier * 2 + 1]!,
      qmin: -1,
      qmax: -1,
    })),
  })),
}
