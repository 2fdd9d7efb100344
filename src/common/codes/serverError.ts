/** The command was refused or has failed, and nothing needs a code of its own. */
export const FAILED = 1;

/** The organisation cannot be reached. Any command may answer this. */
export const UNREACHABLE = 4;

/** The disk of this machine is full. Any command may answer this, and succeed once there is room. */
export const DISK_FULL = 28;

/** Codes of refusals after which the client does more than show a message. */
export const SERVER_ERROR = {
  QZErrQZMVNeedRefreshToken: -18000088,
  KAddNeedVerify: -2013,
  KAddNeedVerifyRealName: -2016,
  /** Somebody does not want to be added. The next two are for those met in a group and by a card. */
  KAddForbidden: -18000043,
  KAddForbiddenFromRoom: -3509,
  KAddForbiddenFromCard: -3510,
  QZErrQZMVOutRoomNotRealName: -3028,
  QZErrInvalidAddFriendSource: -2081,
} as const;

/** Codes in an answer about a file of the drive. */
export const DriveRefusal = { deleted: -9010, forbidden: -9012 } as const;

/** Why a document cannot be added to a folder. */
export const DocumentRefusal = { forbidden: -9044, deleted: -9042, isThere: -9041 } as const;

/** The same code under the name that commands for external contacts use. */
export const ErrorCode = {
  authExpired: SERVER_ERROR.QZErrQZMVNeedRefreshToken,
} as const;
