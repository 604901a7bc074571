/** Kinds of detailed logs; `KORVANE_DEBUG` holds those that are open. */
export const LogType = { NecessaryLog: 0, DataBaseLog: 1, PlatformLog: 2, IpcMessageLog: 4 } as const
