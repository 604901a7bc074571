import { access } from 'node:fs/promises'
import { powerShell, quotedForPowerShell } from '#runtime/desktop/windows/powerShell'
import type { runTool } from '#runtime/desktop/runTool'
import type { PackageSignature } from '#runtime/types'

/**
 * The name in the certificate: `CN=Example GmbH, O=…`, or `CN="Example, Inc.", O=…`. Read from the front, so that what
 * stands within another name counts for nothing.
 */
export function commonName(subject: string) {
  const parts = subject.matchAll(/([\w.]+)=(?:"((?:[^"]|"")*)"|([^,]*))(?:, |$)/gy)
  const [, , quoted, plain] = [...parts].find(([, name]) => name === 'CN') ?? []
  return quoted?.replaceAll('""', '"') ?? plain
}

/** What the system says of a signature: its own judgement, whose it is, and the version within what was signed. */
export function signatureIn(answer: string): PackageSignature | undefined {
  const [status, subject = '', release = ''] = answer.split(/\r?\n/)
  const publisher = status === 'Valid' ? commonName(subject) : undefined
  return publisher ? { publisher, release: release.trim() } : undefined
}

export const createSignatureOf = (run: typeof runTool) => async (path: string) => {
  await access(path)
  const script = `
    [Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
    $ErrorActionPreference = 'Stop'
    $found = Get-AuthenticodeSignature -LiteralPath ${quotedForPowerShell(path)}
    [string]$found.Status
    if ($found.SignerCertificate) {
      $found.SignerCertificate.Subject
      (Get-Item -LiteralPath ${quotedForPowerShell(path)}).VersionInfo.ProductVersion
    }`
  const { code, stdout, stderr } = await run(...powerShell(script))
  if (code) throw new Error(`the signature cannot be read: ${stderr.trim()}`)
  return signatureIn(stdout)
}
