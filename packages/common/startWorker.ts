/** A worker that runs the module at this address, and may connect to whatever its page may. */
export function startWorker(module: string): Worker {
  // Started from the file itself, it would come under the browser's strict rules for installed apps.
  const source = `import ${JSON.stringify(new URL(module, location.href))}`
  const address = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }))
  const worker = new Worker(address, { type: 'module' })
  URL.revokeObjectURL(address)
  return worker
}
