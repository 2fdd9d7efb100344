/** Whatever the command: the organisation cannot be reached. */
export const UNREACHABLE = 4;

/** Refusals of the server that the client answers with more than a message. */
export const SERVER_ERROR = {
  QZErrQZMVNeedRefreshToken: -18000088,
  KAddNeedVerify: -2013,
  KAddNeedVerifyRealName: -2016,
  KAddForbiddenFromRoom: -3509,
  KAddForbiddenFromCard: -3510,
  QZErrQZMVOutRoomNotRealName: -3028,
  QZErrInvalidAddFriendSource: -2081,
} as const;

/** What the drive says of a file, beside the code of the answer. */
export const DriveRefusal = { deleted: -9010, forbidden: -9012 } as const;

/** Why a document does not go into a folder. */
export const DocumentRefusal = { forbidden: -9044, deleted: -9042, isThere: -9041 } as const;

/** The name under which operations on external contacts know the same refusal. */
export const ErrorCode = {
  authExpired: SERVER_ERROR.QZErrQZMVNeedRefreshToken,
} as const;
