/** The one order of names, for client and backend: Chinese by pinyin and before Latin letters. */
export const compareNames = new Intl.Collator("zh-CN").compare;
