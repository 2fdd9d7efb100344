/** The type of a field that holds one of a table's codes. */
export type ValueOf<Table> = Table[keyof Table];
