import type { runTool } from '#runtime/desktop/runTool'

/** A text within a script. */
export const quoted = (text: string) => `"${text.replace(/[\\"]/g, '\\$&')}"`
export const list = (texts: readonly string[]) => `{${texts.map(quoted).join(', ')}}`

/** The answer of a script; nothing when the user has cancelled it. */
export async function runScript(run: typeof runTool, lines: readonly string[]): Promise<string | undefined> {
  const { code, stdout, stderr } = await run(
    '/usr/bin/osascript',
    lines.flatMap(line => ['-e', line]),
  )
  if (code === 0) return stdout.replace(/\n$/, '')
  if (/\(-128\)\s*$/.test(stderr)) return undefined
  throw new Error(`the system refuses: ${stderr.trim()}`)
}
