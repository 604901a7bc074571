/** Somebody else holds the file for a moment, or the disk does: the file itself is sound. */
export const TRANSIENT_LOCK_CODES = [
  'SQLITE_BUSY',
  'SQLITE_LOCKED',
  'SQLITE_IOERR',
  'SQLITE_IOERR_TRUNCATE',
  'SQLITE_CANTOPEN',
  'SQLITE_READONLY',
  'SQLITE_PROTOCOL',
]

/** The file is damaged. */
export const RECOVERY_CODES = [
  'SQLITE_CORRUPT',
  'SQLITE_NOTADB',
  'SQLITE_CORRUPT_VTAB',
  'SQLITE_CORRUPT_INDEX',
  'SQLITE_CORRUPT_SEQUENCE',
]

/** Codes match by their whole name: an extended code counts only where a list names it. */
export const shouldAttemptReconstruction = (
  code: string | undefined,
  { recovered, reconstructing }: { recovered: boolean; reconstructing: boolean },
) => !recovered && !reconstructing && code !== undefined && RECOVERY_CODES.includes(code)

export const codeOf = (error: unknown) => {
  const code = error instanceof Error && 'code' in error ? error.code : undefined
  return typeof code === 'string' ? code : undefined
}

export const explanations: Partial<Record<string, string>> = {
  SQLITE_OK: '成功',
  SQLITE_ERROR: 'SQL语法错误或逻辑错误',
  SQLITE_INTERNAL: 'SQLite内存结构发生腐败',
  SQLITE_PERM: '访问权限不足',
  SQLITE_ABORT: '可能 sqlite3_interrupt 函数导致操作被中断',
  SQLITE_BUSY: '数据库文件被锁定',
  SQLITE_LOCKED: '数据库当前锁定',
  SQLITE_NOMEM: '内存不足',
  SQLITE_READONLY: '尝试向只读数据库写入数据',
  SQLITE_INTERRUPT: '操作被 sqlite3_interrupt 调用中断',
  SQLITE_CORRUPT_INDEX: '索引损坏',
  SQLITE_CORRUPT_SEQUENCE: 'SQLite 的内部序列损坏',
  SQLITE_NOTFOUND: '未找到请求的项',
  SQLITE_FULL: '磁盘满或数据库达到最大大小',
  SQLITE_CANTOPEN: '无法打开数据库文件，可能是文件损坏或缺失',
  SQLITE_PROTOCOL: '数据库协议错误',
  SQLITE_EMPTY: '数据库表为空',
  SQLITE_SCHEMA: '数据库模型已更改',
  SQLITE_TOOBIG: '字符串或二进制值太大',
  SQLITE_CONSTRAINT: '违反约束 (如唯一约束、外键约束)',
  SQLITE_MISMATCH: '数据类型不匹配',
  SQLITE_MISUSE: 'SQLite接口被误用',
  SQLITE_NOLFS: '缺乏大文件支持',
  SQLITE_AUTH: '认证失败',
  SQLITE_FORMAT: '数据格式错误',
  SQLITE_RANGE: '参数超出范围',
  SQLITE_NOTADB: '文件格式不正确，数据库文件不是一个有效的 SQLite 数据库文件',
  SQLITE_NOTICE: '通知消息',
  SQLITE_WARNING: '警告消息',
  SQLITE_ROW: '有更多数据',
  SQLITE_DONE: '完成操作',
  SQLITE_IOERR: '磁盘I/O错误',
  SQLITE_CORRUPT: '数据库文件损坏',
  SQLITE_CORRUPT_VTAB: '虚拟表模块检测到了数据库文件中的损坏',
}
