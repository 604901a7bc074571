/** What the panel offers the page: the client's files, below the folder of the packages. */
export interface PanelBridge {
  fs: {
    existsSync(path: string): Promise<unknown>
    downloadFile(order: { remote: string; savePath: string }): Promise<unknown>
    remove(path: string): Promise<unknown>
  }
  extractZip(path: string, options: { dir: string }): Promise<unknown>
  logger(record: { level: string; data: unknown }): Promise<unknown>
}

export const panelBridge = (): PanelBridge | undefined =>
  (globalThis as unknown as { korvane?: PanelBridge }).korvane
