const progress = new Map<string, number>()

/** How far the uploads of long texts are, in percent. */
export const uploadProgressManager = {
  generateUploadId: () => `upload_${Date.now()}_${Math.random().toString(36).slice(2, 11).padEnd(9, '0')}`,
  setProgress: (uploadId: string, percent: number) => void progress.set(uploadId, percent),
  getProgress: (uploadId: string) => progress.get(uploadId) ?? 0,
  clearProgress: (uploadId: string) => void progress.delete(uploadId),
}
