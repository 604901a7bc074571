export const kilobytes = (bytes: number) => Math.round(bytes / 1024)
