/**
 * The local database of a member, as one description: the engine creates its tables and indexes from it, and the
 * pages use it to keep only known columns of what they write. A change of tables raises `mainVersion`.
 */
interface Schema {
  /**
   * A plain number here, while `as const` keeps the literal 38 in the type of `dbSchema`. The
   * `satisfies` check looks at its type alone, so an edit of a table or an index compiles just as
   * well with the old number; raising it is a step to take by hand.
   */
  mainVersion: number
  /** In the order in which they are created. */
  tables: readonly Table[]
}

/**
 * The loose view of a table, for code that knows its name only at run time: names and columns are
 * plain strings. The exact names live in the type of `dbSchema` itself. The arrays in these
 * interfaces have to be `readonly`, because `as const` turns each array literal into a readonly
 * tuple, which TypeScript does not accept where a mutable array is expected.
 */
export interface Table {
  /**
   * Has to be unique in the schema, and nothing in the types enforces it. `tables` is keyed by it,
   * so of two entries with one name the later would replace the earlier there, while
   * `dbSchema.tables` would still list both. It is also what `Columns` tells the tables apart by.
   */
  name: string
  /** The column whose declared type carries PRIMARY KEY. */
  keyPath: string
  /** Column name → declared type, which SQLite gets unchanged. */
  indexs: Readonly<Record<string, string>>
  /**
   * Left out by a table that is looked up by its key alone, such as `cache`, so a reader of
   * `Table` must expect undefined. The key needs no entry here: SQLite keeps an `INTEGER PRIMARY
   * KEY` as the row id itself and builds an index of its own for a primary key of another type.
   */
  indexList?: readonly Index[]
}

/**
 * One index of the table that lists it. With `where` it becomes a partial index, which SQLite uses
 * only for a query whose own condition implies that one: `idx_newMessage_atMe_ts` holds the `ts`
 * of rows with `atMe = 1`, so it can serve a query that asks for `atMe = 1` in order of time, but
 * not one that leaves this condition out.
 */
export interface Index {
  /** Index names share one name space in the whole file. */
  indexName: string
  /**
   * The order counts, as SQLite searches an index from its first column on. With `oppositeId, ts`
   * it finds one `oppositeId` and reads its rows already sorted by `ts`; a search by `ts` alone
   * needs an index that begins with `ts`. The names are plain strings to the compiler, so a column
   * renamed in `indexs` must be renamed here by hand.
   */
  columns: readonly string[]
  /**
   * Either `true` or left out; the type does not admit `false`. SQLite refuses a second row with
   * the same values in a unique index, but counts nulls as different from each other. For
   * `idx_fileTransfer_fileId` this means that two transfers cannot share a `fileId`, while several
   * rows without one can stand side by side.
   */
  unique?: true
  /** Leaves the other rows out, which then cost nothing. */
  where?: string
}

/**
 * Data and source of types at once. `as const` keeps each name and declared type as a literal, and
 * `satisfies` checks the shape without widening it; annotated as `: Schema` instead, `TableName`
 * would shrink to `string` and `Row` would lose its columns. SQLite takes from a declared type
 * only a preference for how to store values: `char(50)` means text, and the 50 limits nothing, so
 * longer text is stored whole.
 */
export const dbSchema = {
  mainVersion: 38,
  tables: [
    /** The transfer list. Folders are trees: a child's `pid` holds its parent's `fileId`. */
    {
      name: 'fileTransfer',
      keyPath: 'id',
      indexs: {
        id: 'INTEGER PRIMARY KEY',
        fileId: 'char(50)',
        pid: 'INTEGER',
        fid: 'char(30)',
        name: 'TEXT',
        size: 'INTEGER',
        path: 'TEXT',
        relativePath: 'TEXT',
        extension: 'char(10)',
        navigation: 'char(50)',
        fileType: 'char(11)',
        transferred: 'INTEGER',
        percent: 'INTEGER',
        transferType: 'INTEGER',
        folderStatus: 'INTEGER',
        createTime: 'INTEGER',
        finishTime: 'INTEGER',
        taskId: 'char(50)',
        bind: 'TEXT',
        transferMessage: 'char(100)',
        state: 'char(20)',
      },
      indexList: [
        { indexName: 'idx_fileTransfer_fileId', columns: ['fileId'], unique: true },
        { indexName: 'idx_fileTransfer_pid', columns: ['pid'] },
        { indexName: 'idx_fileTransfer_state', columns: ['state'] },
        { indexName: 'idx_fileTransfer_finishTime', columns: ['finishTime'] },
        { indexName: 'idx_fileTransfer_fid', columns: ['fid'] },
      ],
    },
    /** Key-value rows: the page's small persistent values and the schema version row "dbVersion". */
    {
      name: 'cache',
      keyPath: 'keyword',
      indexs: {
        keyword: 'char PRIMARY KEY',
        value: 'char',
      },
    },
    /** To-do items of the signed-in member. */
    {
      name: 'todoMessage',
      keyPath: 'primaryId',
      indexs: {
        primaryId: 'char(50) PRIMARY KEY',
        appId: 'char(50)',
        businessKey: 'char(1000)',
        businessData: 'char(1000)',
        i18nData: 'char(1000)',
        buttons: 'char(1000)',
        commitTsLong: 'INTEGER',
        commitUser: 'char(200)',
        commitUserId: 'char(200)',
        serviceCode: 'char(200)',
        content: 'char(200)',
        createTsLong: 'INTEGER',
        finishTsLong: 'INTEGER',
        doneStatus: 'INTEGER',
        mUrl: 'char(200)',
        readTs: 'INTEGER',
        richText: 'char(2000)',
        tenantId: 'char(200)',
        title: 'char(200)',
        updateTsLong: 'INTEGER',
        userId: 'char(200)',
        webUrl: 'char(200)',
        catid1st: 'char(200)',
        catid2nd: 'char(200)',
        catid: 'char(200)',
        innerType: 'char(200)',
        templateId: 'char(200)',
        buttonConfig: 'char',
      },
    },
    /** Conversation summaries, one row per conversation. */
    {
      name: 'digest',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        jid: 'char(200)',
        rosterId: 'char(200)',
        lastMessage: 'char(1000)',
        type: 'char(1000)',
        lastContactTime: 'INTEGER',
        sessionVersion: 'INTEGER',
        readedVersion: 'integer',
        state: 'char(200)',
        contactReadedVersion: 'INTEGER',
        contentType: 'INTEGER',
        dateline: 'INTEGER',
        unreadNotVisibleMsgIds: 'char',
      },
    },
    /** Groups; `members`, `blackList`, `whiteList` and `roomSetting` hold JSON text. */
    {
      name: 'groupInfo',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        jid: 'char(200)',
        maxUsers: 'INTEGER',
        memberAtAll: 'INTEGER',
        name: 'char(1000)',
        numberOfMembers: 'INTEGER',
        safeModel: 'INTEGER',
        showTop: 'INTEGER',
        ts: 'integer',
        announceContent: 'char(1000)',
        announceCreator: 'char(100)',
        announceTs: 'INTEGER',
        superLarge: 'INTEGER',
        banned: 'INTEGER',
        collected: 'INTEGER',
        photo: 'char(200)',
        operateUser: 'char',
        creater: 'char(200)',
        members: 'char(1000)',
        integrated: 'char',
        initial: 'char',
        blackList: 'char DEFAULT []',
        whiteList: 'char DEFAULT []',
        gid: 'char',
        groupType: 'INTEGER',
        robotNum: 'INTEGER',
        superFlag: 'INTEGER',
        spaceId: 'char',
        ytenantId: 'char',
        businessId: 'char',
        groupLabelId: 'char',
        roomSetting: 'char',
        manualCustomer: 'char',
      },
    },
    /** Group members, one row per member and group. */
    {
      name: 'groupMember',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        jid: 'char(200)',
        memberId: 'char(200)',
        groupId: 'char(200)',
        affiliation: 'char(200)',
        assignAdminTime: 'INTEGER',
        dateline: 'char(1000)',
        hidden: 'INTEGER',
        name: 'char(1000)',
        photo: 'char(1000)',
        role: 'char(100)',
        messageVersionWhenJoin: 'INTEGER',
        joinDate: 'INTEGER',
        nickname: 'char(1000)',
      },
      indexList: [
        { indexName: 'idx_groupMember_group_joinDate', columns: ['groupId', 'joinDate'] },
        { indexName: 'idx_groupMember_memberId', columns: ['memberId'] },
      ],
    },
    /** Public accounts. */
    {
      name: 'pubaccount',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        jid: 'char(200)',
        name: 'char(200)',
        description: 'char(2000)',
        type: 'INTEGER',
        groups: 'char(200)',
        messageModel: 'INTEGER',
        noRemind: 'INTEGER',
        photo: 'char(1000)',
        ts: 'INTEGER',
        menu: 'char(1000)',
      },
    },
    /** Members the user follows. */
    {
      name: 'followMember',
      keyPath: 'memberId',
      indexs: {
        memberId: 'char(50) PRIMARY KEY',
        userName: 'char(200)',
        avatar: 'char(200)',
      },
    },
    /** Chat messages of all conversations. */
    {
      name: 'newMessage',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        type: 'char(50)',
        content: 'char(1000)',
        contentType: 'INTEGER',
        oppositeId: 'char(200)',
        matchText: 'char',
        ts: 'INTEGER',
        sessionVersion: 'INTEGER',
        sender: 'char',
        senderId: 'char',
        packetId: 'char',
        mucid: 'char',
        receiver: 'char',
        dateline: 'INTEGER',
        atMe: 'INTEGER',
        state: 'INTEGER',
        read: 'INTEGER',
        isLargeText: 'INTEGER',
        revoker: 'char',
        sendState: 'char',
        visibles: 'char',
        isVisible: 'char',
        largeTextContent: 'char',
        largeTextUrl: 'char',
      },
      indexList: [
        { indexName: 'oppositeId', columns: ['oppositeId'] },
        { indexName: 'ts', columns: ['ts'] },
        { indexName: 'contentType', columns: ['contentType'] },
        { indexName: 'sessionVersion', columns: ['sessionVersion'] },
        { indexName: 'idx_newMessage_opposite_sessionVersion', columns: ['oppositeId', 'sessionVersion'] },
        { indexName: 'idx_newMessage_opposite_ts', columns: ['oppositeId', 'ts'] },
        { indexName: 'idx_newMessage_ts_id', columns: ['ts', 'id'] },
        /** Searches read this alone, and the messages themselves only for their hits. */
        { indexName: 'idx_newMessage_search', columns: ['ts', 'id', 'matchText'] },
        { indexName: 'idx_newMessage_atMe_ts', columns: ['ts'], where: 'atMe = 1' },
        { indexName: 'idx_newMessage_senderId_ts', columns: ['senderId', 'ts'] },
      ],
    },
    /** Reply summary per message. */
    {
      name: 'messageReply',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        ts: 'INTEGER DEFAULT 0',
        replyMem: 'char(1000)',
        selfReply: 'INTEGER DEFAULT 0',
        total: 'INTEGER DEFAULT 0',
      },
    },
    /** To-do categories in two levels (`cid`, parent `pcid`). */
    {
      name: 'todoCategory',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        ytenantId: 'char(100)',
        cid: 'char(100)',
        pcid: 'char(100)',
        i18n: 'char(1000)',
        visible: 'INTEGER',
        updateTs: 'INTEGER DEFAULT 0',
        sortNum: 'INTEGER DEFAULT 0',
        defName: 'char(1000)',
        code: 'char(1000)',
        deleted: 'INTEGER DEFAULT 0',
        createTs: 'INTEGER DEFAULT 0',
        totalCount: 'INTEGER DEFAULT 0',
        source: 'char(1000)',
      },
    },
    /** Friends with the phonetic initials of their names. */
    {
      name: 'friend',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        ask: 'INTEGER DEFAULT 0',
        name: 'char(1000)',
        photo: 'char(1000)',
        recv: 'INTEGER DEFAULT 0',
        rosterRemark: 'char(1000)',
        subscription: 'char(1000)',
        initial: 'char(200)',
        integrated: 'char(200)',
      },
    },
    /** Categories that group conversations. */
    {
      name: 'messageGroupCategory',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        chatList: 'char(1000)',
        code: 'char(50)',
        name: 'char(50)',
        preset: 'INTEGER DEFAULT 0',
        show: 'INTEGER DEFAULT 0',
        sort: 'INTEGER',
      },
    },
    /** Notice categories. */
    {
      name: 'notifyCategory',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        ytenantId: 'char(100)',
        cid: 'char(100)',
        pcid: 'char(100)',
        i18n: 'char(1000)',
        visible: 'INTEGER',
        updateTs: 'INTEGER DEFAULT 0',
        sortNum: 'INTEGER DEFAULT 0',
        defName: 'char(1000)',
        deleted: 'INTEGER DEFAULT 0',
        createTs: 'INTEGER DEFAULT 0',
        code: 'char(1000)',
        room: 'char(50)',
        totalCount: 'INTEGER',
        source: 'char',
      },
      indexList: [
        { indexName: 'cid', columns: ['cid'] },
        { indexName: 'code', columns: ['code'] },
      ],
    },
    /** Work notices. */
    {
      name: 'notifyMessage',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        appId: 'char(50)',
        catid: 'char(1000)',
        content: 'char(1000)',
        ctime: 'INTEGER DEFAULT 0',
        room: 'char(200)',
        i18nData: 'char(1000)',
        webUrl: 'char(1000)',
        status: 'char(50)',
        serviceCode: 'char(200)',
        title: 'char(1000)',
        tenantId: 'char(200)',
        templateId: 'char(200)',
        zeqData: 'char(1000)',
        mobileUrl: 'char',
        httpUrl: 'char',
        utime: 'INTEGER',
      },
      indexList: [{ indexName: 'catid', columns: ['catid'] }],
    },
    /** A pending flag per schedule notice, joined to `notifyMessage` by id. */
    {
      name: 'schedulePending',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        pending: 'INTEGER DEFAULT 0',
      },
    },
    /** The contact roster: one row per known member. */
    {
      name: 'roster',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        name: 'char(150)',
        spellName: 'char(150)',
        initial: 'char(100)',
        integrated: 'char(100)',
        photo: 'char(200)',
        workStatus: 'char(100)',
        nameColor: 'char(100)',
        rosterType: 'char(100)',
        rosterRemark: 'char(50)',
        dateline: 'INTEGER DEFAULT 0',
        isDigitalStaff: 'INTEGER',
        vltUserId: 'char',
      },
    },
    /** Notice templates (JSON text in `template`). */
    {
      name: 'notifyTemplate',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        template: 'char(300)',
        tabType: 'char(150)',
      },
    },
    /** Message templates (JSON text in `template`). */
    {
      name: 'messageTemplate',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        category: 'char(50)',
        ctime: 'INTEGER DEFAULT 0',
        enable: 'INTEGER',
        name: 'char(150)',
        origin: 'char(150)',
        template: 'char(300)',
        type: 'char(150)',
        utime: 'INTEGER DEFAULT 0',
        tabType: 'char(150)',
      },
    },
    /** Ids of messages the user deleted locally, `deleteMsg` "1"; message queries leave these out. */
    {
      name: 'messageDelete',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        deleteMsg: 'char(10)',
      },
    },
    /** Urgent-message state per message. */
    {
      name: 'messageUrgent',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        oppositeId: 'char(200)',
        type: 'char(50)',
        unreadNum: 'INTEGER DEFAULT 0',
        urgentTs: 'INTEGER DEFAULT 0',
        senderId: 'char(200)',
        flag: 'char(20)',
        unreadList: 'char(1000)',
        readList: 'char(1000)',
      },
    },
    /** Digital staff per tenant. */
    {
      name: 'digitals',
      keyPath: 'id',
      indexs: {
        id: 'char(100) PRIMARY KEY',
        tenantId: 'char(100)',
        staffId: 'char(100)',
        avatar: 'char(200)',
        name: 'char(100)',
        isPermission: 'INTEGER DEFAULT 0',
        responsibility: 'char(500)',
      },
    },
    /** Robots attached to a conversation. */
    {
      name: 'groupRobot',
      keyPath: 'id',
      indexs: {
        id: 'char(200) PRIMARY KEY',
        oppositeId: 'char(200)',
        accessToken: 'char(1000)',
        callbackUrl: 'char(1000)',
        enableFlag: 'INTEGER DEFAULT 0',
        h5WebHook: 'char(1000)',
        isPredefine: 'INTEGER DEFAULT 0',
        logo: 'char(1000)',
        name: 'char(200)',
        receiveGroupFlag: 'INTEGER DEFAULT 0',
        replyFlag: 'INTEGER DEFAULT 0',
        robotExplain: 'char(200)',
        robotId: 'char(200)',
        robotName: 'char(200)',
        robotType: 'INTEGER DEFAULT 0',
        robotUserId: 'char(200)',
        standFlag: 'INTEGER DEFAULT 0',
        ytenantId: 'char(200)',
      },
    },
    /** Application entries of the user per tenant. */
    {
      name: 'applications',
      keyPath: 'primaryKeyId',
      indexs: {
        primaryKeyId: 'char(200) PRIMARY KEY',
        serviceCode: 'char(50)',
        tenantId: 'char(200)',
        qzId: 'char',
        vltUserId: 'char(200)',
        memberId: 'char(200)',
        isCommon: 'INTEGER',
        categoryId: 'char(200)',
        tqeId: 'INTEGER',
        url: 'char(200)',
        serviceIcon: 'char(1000)',
        serviceType: 'INTEGER',
        serviceName: 'char(50)',
        serviceNameMultiLangText: 'char(2000)',
        localTimestamp: 'char(50)',
      },
    },
    /** Categories of the items the user initiated. */
    {
      name: 'initiateCategory',
      keyPath: 'id',
      indexs: {
        id: 'char(50) PRIMARY KEY',
        ytenantId: 'char(100)',
        cid: 'char(100)',
        pcid: 'char(100)',
        i18n: 'char(1000)',
        visible: 'INTEGER',
        updateTs: 'INTEGER DEFAULT 0',
        sortNum: 'INTEGER DEFAULT 0',
        defName: 'char(1000)',
        source: 'char(100)',
        totalCount: 'INTEGER DEFAULT 0',
        code: 'char(100)',
        createTs: 'INTEGER DEFAULT 0',
        deleted: 'INTEGER DEFAULT 0',
      },
    },
    /** File digest per server file id, with the message that carried it. */
    {
      name: 'messageFileDigest',
      keyPath: 'fid',
      indexs: {
        fid: 'char(50) PRIMARY KEY',
        messageId: 'char(200)',
        fileDigest: 'char(1000)',
      },
    },
    /** Cloud-folder sync entries. */
    {
      name: 'fileSync',
      keyPath: 'id',
      indexs: {
        id: 'INTEGER PRIMARY KEY',
        rootId: 'char(50)',
        fileId: 'char(50)',
        uniqueId: 'char(50)',
        pid: 'char(50)',
        fid: 'char(30)',
        bid: 'char(30)',
        name: 'TEXT',
        size: 'INTEGER',
        path: 'TEXT',
        parentNamePath: 'TEXT',
        parentPath: 'TEXT',
        extension: 'char(10)',
        navigation: 'TEXT',
        fileType: 'char(11)',
        finishTime: 'INTEGER',
        bind: 'TEXT',
        state: 'char(20)',
        tenantId: 'char(30)',
        watchFiles: 'TEXT',
        transferMessage: 'TEXT',
        deleted: 'INTEGER DEFAULT 0',
      },
      indexList: [
        { indexName: 'idx_fileSync_fileId', columns: ['fileId'] },
        { indexName: 'idx_fileSync_root_state', columns: ['rootId', 'state'] },
        { indexName: 'idx_fileSync_tenantId', columns: ['tenantId'] },
      ],
    },
    /** Recently used items per tenant. */
    {
      name: 'recentUse',
      keyPath: 'id',
      indexs: {
        id: 'char(100) PRIMARY KEY',
        itemId: 'char(100)',
        itemType: 'char(50)',
        name: 'char(200)',
        icon: 'char(500)',
        serviceCode: 'char(50)',
        tenantId: 'char(50)',
        timestamp: 'INTEGER DEFAULT 0',
      },
    },
  ],
} as const satisfies Schema

/**
 * Indexing the tuple with `number` gives a union with one exact object type per table, so a table
 * added to `dbSchema` reaches the types below without further work.
 */
type Tables = (typeof dbSchema)['tables'][number]
/**
 * The union of the literal names, such as 'cache' | 'digest'. A misspelt or removed table
 * therefore fails to compile where this type is asked for, as in `keptTables`. A name that arrives
 * as a plain string has to go through `tableOf`, which checks it at run time.
 */
export type TableName = Tables['name']
/**
 * `Extract` goes through the union of tables and keeps the one whose `name` fits.
 * `Columns<'cache'>` is thus the literal record with `keyword: 'char PRIMARY KEY'` and `value:
 * 'char'`. The declared types must survive as literals up to here, since `StoredValue` reads them.
 * Given a union of names, it yields a union of records.
 */
type Columns<Name extends TableName> = Extract<Tables, { name: Name }>['indexs']
/**
 * `ColumnName<'messageDelete'>` is 'id' | 'deleteMsg'. For a union of tables only the columns that
 * they share remain: 'digest' | 'groupInfo' gives 'id' | 'jid'. The outer `Extract` is needed for
 * generic code, where `keyof` of a type not yet known could also hold numbers and symbols, and the
 * result could not be used as a string.
 */
export type ColumnName<Name extends TableName> = Extract<keyof Columns<Name>, string>

/**
 * Decides by the beginning of the declared type, in which case matters. 'INTEGER DEFAULT 0' and
 * the lowercase 'integer' of `readedVersion` in `digest` become `number`; 'char(50) PRIMARY KEY'
 * and 'TEXT' become `string`. Everything else falls to `string` too, so a column declared as
 * 'REAL', 'BLOB' or 'Integer' would need a case of its own here.
 */
type StoredValue<Declared> = Declared extends `${'INTEGER' | 'integer'}${string}` ? number : string

/** A stored row as a read returns it. */
export type Row<Name extends TableName> = {
  /**
   * `-readonly` takes off what `as const` put on, so that a row can be changed after the read.
   * Null belongs to each column because none is declared NOT NULL, and SQLite lets a primary key
   * that is not INTEGER be null as well. `Row<'messageDelete'>` is `{ id: string | null;
   * deleteMsg: string | null }`. It stands for the whole row, not for a read of selected columns.
   */
  -readonly [Column in keyof Columns<Name>]: StoredValue<Columns<Name>[Column]> | null
}

/** What no service could say again: which folders are synced, and which files went from where to where. */
export const keptTables = ['fileSync', 'fileTransfer'] as const satisfies readonly TableName[]

/** In the table `cache`: those of them of which a damaged file has lost something, until the user knows. */
export const lostTablesKey = 'lostTables'

/** The table of that name; throws for a name that the schema lacks. */
export function tableOf(name: string): Table {
  // `tables` is set up further down, which works because this body runs only when called. A call
  // before the module has been evaluated to its end, for instance through a circular import, would
  // fail with a ReferenceError. The lookup is exact: 'Cache' is not found, although SQLite itself
  // ignores case in table names.
  const table = tables.get(name)
  // An entry is an object and never falsy, so this is reached only for a name without an entry,
  // the empty string included. Callers can use the result without testing for undefined.
  if (!table) throw new Error(`no such table: ${name}`)
  // The very object from `dbSchema`, not a copy, and the same one at each call. `as const`
  // protects it at compile time only and freezes nothing, so a change made through the result
  // would show in the schema for all its users. Treat it as read-only.
  return table
}

/**
 * Built once, when the module loads. The explicit `<string, Table>` widens the literal types: left
 * to inference, the keys would be the known names, and `get` would not accept the plain string
 * that `tableOf` receives. A Map also has no inherited keys, so a name like 'constructor' finds
 * nothing, where a plain object would answer with a member of its prototype.
 */
const tables = new Map<string, Table>(dbSchema.tables.map(table => [table.name, table]))
