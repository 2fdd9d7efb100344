/**
 * A table of processors and operating systems, keyed by update channel. The rows are written as
 * compact tuples and turned once, on loading, into objects with named fields, which the lookup
 * then searches. The id of a channel is text of three digits and has to be kept that way, since it
 * is compared exactly.
 */
type InstructionSet = "mips64" | "arm64" | "x86" | "loongarch";

/**
 * The labels only document the positions. Most columns are plain strings, so the compiler does not
 * notice when two of them are swapped.
 */
type Row = [
  chennel_identifier: string,
  chip: string,
  instruct: InstructionSet,
  os: string,
  os_source: string,
  chip_identifier: string,
  os_identifier: string,
];

/**
 * Neither chip nor system identifies a row alone: 3A5000 stands in "013" with KylinV10 and in
 * "014" with UOSv20.
 */
const rows: Row[] = [
  ["001", "龙芯3A3000", "mips64", "中标麒麟v7", "CentOS/Fedora", "3A3000", "NeoKylinV7"],
  ["002", "飞腾FT1500A", "arm64", "银河麒麟v4", "Debian/Unbutu", "FT1500A", "KylinV4"],
  ["003", "飞腾FT2000+", "arm64", "UOSv20", "Debian", "FT2000", "UOSv20"],
  ["004", "兆芯C4600", "x86", "中标麒麟v7", "CentOS/Fedora", "ZXC4600", "NeoKylinV7"],
  ["005", "兆芯KX-U6780A", "x86", "UOS v20", "Debian", "KXU6780A", "UOSv20"],
  ["006", "鲲鹏920", "arm64", "UOS v20", "Debian", "Kunpeng920", "UOSv20"],
  ["007", "龙芯3A4000", "mips64", "银河麒麟v10", "Debian/Unbutu", "3A4000", "KylinV10"],
  ["008", "飞腾2000+", "arm64", "银河麒麟v10", "Debian/Unbutu", "FT2000", "KylinV10"],
  ["009", "兆芯KX-U6780A", "x86", "银河麒麟v10", "Debian", "KXU6780A", "KylinV10"],
  ["010", "鲲鹏920", "arm64", "银河麒麟v10", "Debian", "Kunpeng920", "KylinV10"],
  ["011", "龙芯3A4000", "mips64", "UOS v20", "Debian/Unbutu", "3A4000", "UOSv20"],
  ["012", "海光HygonC86-3250", "x86", "UOS v20", "Debian/Unbutu", "HygonC86", "UOSv20"],
  ["013", "龙芯3A5000", "loongarch", "银河麒麟v10", "Debian/Unbutu", "3A5000", "KylinV10"],
  ["014", "龙芯3A5000", "loongarch", "UOS v20", "Debian/Unbutu", "3A5000", "UOSv20"],
  ["015", "华为麒麟Kirin990", "arm64", "UOS v20", "Debian/Unbutu", "Kirin990", "UOSv20"],
  ["016", "华为麒麟Kirin990", "arm64", "银河麒麟v10", "Debian/Unbutu", "Kirin990", "KylinV10"],
  ["017", "腾锐D2000", "arm64", "UOS v20", "Debian/Unbutu", "D2000", "UOSv20"],
];

/** Combinations of processor and operating system that have a package of their own, with the update channel of each. */
export const machInfos = rows.map(
  ([chennel_identifier, chip, instruct, os, os_source, chip_identifier, os_identifier]) => ({
    chip,
    instruct,
    os,
    os_source,
    chip_identifier,
    os_identifier,
    chennel_identifier,
  }),
);

/**
 * Gives undefined for an unknown channel and for the empty one of a general build. "13" does not
 * find "013".
 */
export function machInfoOf(channelId: string) {
  return machInfos.find(({ chennel_identifier }) => chennel_identifier === channelId);
}
