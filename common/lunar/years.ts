import { plusDays } from "../days";

export const LUNAR_TABLE_FIRST_YEAR = 1899;
const FIRST_NEW_YEAR = "1899-02-10";

/**
 * The Chinese calendar from 1899 to 2201, five hexadecimal digits a year: four for the month mask, one for the leap
 * month. The checks beside this file compare it day by day with an independent library.
 */
const YEARS = [
  "0ad5016d28075200ea50164a5064b00a9b015564056a00b59017522075201b2560b2500a4b014ab502ad0056b00b6920da90",
  "1d9270e9200d2501a4d50a56002b6015b5406d400ea901e9220e9200d266052b00a57012b650b5a006d400ec930749016937",
  "0a930052b00a5b60aad0056a01b5540ba400b4901a9320a950152d7053600aad015aa505b200da501d4a30d4a00a9580a970",
  "055600ab560ad5006d200ea540ea50064a00c9730a9b0155a7056a00b690175250b5200b250164b40a4b014ab802ad0056d0",
  "0b6960da900d9201d2540d2501a4da0a56002b6005b5606d500ea901e9250e9200d2600a5630a57014d68035a006d5016c95",
  "0749006930152b4052b00a5b0155a2056a01b5570ba400b4901a9350a950052d00aad40ab5015aa905d200da501d4a60d4a0",
  "0c950152e4055600ab5015b2206d200ea5607250064b00c9750cab0055a00ad630b6901752b0b5200b2501a4b60a4b004ab0",
  "055b505ad00b6a01b5220d9201d2570d2500a55014ad504b6005b500daa30ec901e9280e9200d2600a5660a57004d6006d54",
  "07550074900e93306930152b7052b00a5b0155a5056a00b650174a40b4a01a9580a950052d00aad60ab5005aa00ba540da50",
  "0d4a01c9530c960194e7055600ab5015b2506d200ea500e4a4068b00c97804ab0055b00ad660b6a007520172540b4500a8b0",
  "149b204ab0095b705ad00baa01b5250d9200d2501a4b40a55014ad904b6006b500daa60ec900e9201d2640d2a00a56014b63",
  "055600ad570b550074a00e93506950052b00a5740a9b0155ab056a00b650174a60b4a00b150152b5054d00aad0156a205aa0",
  "0ba570da500d4a01d1550d160094e00aad40ad6015b4b06d200ea500e8a6068b00d17009565095b00ada016d430754017457",
  "0b4500a8b0152b604ad0096b00b5a40daa01b54a0da200d4501a9560a950052d00aad50ab500daa01da430ea201d4670d4a0",
  "0a96015366055a00ad5016ca4075200ea500d4a2054b00a9760aab0055a00ad550b650075201aa530b2501a4b7094d00aad0",
  "156a605b400ba90",
].join("");

/**
 * The day of 正月初一; the lengths of the months in their order, the first in the lowest bit, set for 30 days; the month
 * that a leap month of the same number follows, or 0.
 */
type LunarYear = readonly [newYear: string, monthMask: number, leapMonth: number];

function readYears(): LunarYear[] {
  const years: LunarYear[] = [];
  let newYear = FIRST_NEW_YEAR;
  for (const [, mask = "", leap = ""] of YEARS.matchAll(/(.{4})(.)/g)) {
    const monthMask = Number.parseInt(mask, 16);
    const leapMonth = Number.parseInt(leap, 16);
    years.push([newYear, monthMask, leapMonth]);
    const longMonths = monthMask.toString(2).replaceAll("0", "").length;
    newYear = plusDays(newYear, (leapMonth ? 13 : 12) * 29 + longMonths);
  }
  return years;
}

export const LUNAR_YEAR_TABLE = readYears();
