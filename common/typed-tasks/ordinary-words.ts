/**
 * Chinese has no blanks between its words, so that the first sign of a word may seem to end the date before it. A word
 * that stands here keeps its signs: 一起 in 下周一起吃饭, 前台 in 周五前台值班.
 *
 * Where two of them overlap, the later one counts: 下周一起床跑步 is a Monday, since 起床 is a word as well. Whoever finds
 * a sentence that is read wrongly writes the word into its list.
 */
const WORDS = [
  // seem to name a weekday or a month: 下周一起吃饭
  "一起 一样 一直 一定要 一家人 一对一 一日游 二手车 二手房 二手书 二维码 三亚 三方会 三方协议 四川 四维彩超 五一假期",
  "五人制 日本 日语 日常 日程 日料 日用品 日报 日历 日志 天津 天气 天台 天坛 天文 天猫 天然 天安门 天府 天线",
  "天使 天河 天山 天花 天窗 天水",
  // seem to go on from an hour: 3点半价抢购
  "半小时 半天 半价 半程 半决赛 半成品 半导体 半日游 半岛 半永久 半山 半年 半月板 分享 分析 分配 分组 分类 分红 分店",
  "分公司 分班 分手 分期 分摊 钟表 钟点工 钟点房 点外卖 点名 点名册 点评 点餐 点菜 中信",
  // seem to be counted: 下周三场地布置
  "个税 个体户 个案 个展 个人总结 个人述职 个人征信 个人社保 个人养老金 个人陈述 个人体检 个人年终 个人所 个人简",
  "个人信 位置 名单 名片 名额 名字 名牌 名著 名校 名师 名册 名医 人事 人力 人资 人才 人员 人民 人物 人脸 人工 人体",
  "人社 人大 人寿 人口 人生 人像 人流 场地 场馆 场所 场景 场租 份额 份子 条款 条例 条码 条件 条幅 条形码 本科 本子 本季 本部 本校 本地",
  "本田 本金 本息 本人 集合 集训 集体 集团 集市 集中 集成 集装箱 集采 集运 间歇 台风 台湾 台账 台球",
  "台词 台灯 台历 台北 台式 台州 台盆 台胞 套餐 套题 套装 元旦 元宵 元器件 元件 米粉 米线 米兰 米酒 米面 米其林 页面",
  "页码 道路 道歉 道馆 道具 道德 题目 题库 题型 节日 节目 节假 节气 节能 节点 节后 节前 节水 节拍 岁末 次日 次卧 次品 次月",
  "次卡 门诊 门店 门票 门禁 门口 门锁 门卫 门窗 门铃 门牌 门把手 门帘 杯子 杯赛 箱子 箱包 箱货 盒子 盒饭 盒装",
  "袋子 袋装 楼盘 楼道 楼梯 楼顶 楼上 楼下 楼宇 楼层 楼长 号码 号召 号脉 号牌 号源 桌子 桌游 桌布 桌面 桌球 桌椅",
  "桌签 桌牌 桌垫 轮胎 轮流 轮滑 轮班 轮岗 轮椅 轮换 轮值 轮休 轮渡 轮船 轮毂 组会 组织 组长 组队 组合 组装 组建",
  "组团 组员 组内 期末 期中 期刊 期货 期权 折叠 折扣 折纸 折衣服 折旧 折页 瓶子 瓶装 层高 层板",
  // seem to hold on to a date: 周五前台值班
  "前台 前端 前往 前沿 前夫 前妻 前列腺 前男友 前女友 前任 前期 前门 前轮 前挡 前刹 后台 后端 后厨 后勤 后续 后期",
  "后备箱 后视镜 后院 后门 后轮 内科 内部 内存 内衣 内审 内容 内训 内蒙 内网 内饰 内测 内分泌 内控 内镜 内推 起床",
  "起草 起诉 起飞 起名 起名字 整理 整形 整改 整合 整容 整牙 整体 多肉 多媒 多功 左右手 左右脑 的士 的确",
  // only cut others short: 下周一直播, 9点整合影
  "样品 直播 亚洲 亚运 志愿 常州 程序 报名 报到 报税 报告 报销 历史 换胎 价格 价值 山姆 山东 山西 山药 山地 年会 年货",
  "年终 年底 年末 年初 年中 年度 年检 年报 年假 年夜 年级 年审 年费 店长 班会 班级 班主任 手术 合影 体检 装修 端午 任务 续费 续签 续约 厨房 部署 审批 审核 测试",
  "性能 性格 性价比",
]
  .join("|")
  .replaceAll(" ", "|");

/** These are words wherever they stand: 街上周六有集市, 在职证明后天交, 下午3 时间管理课. */
export const WORDS_ANYWHERE = [
  "街上|路上|楼上|线上|网上|马上|证明|声明|小明|昆明|可以|所以|老大|加拿大|小周|老周|签到|报到|后天性",
  "时间|时段|时装|时尚|时事|时差|时令",
].join("|");

const THINGS = [
  "个|位|名|人|场|份|条|本|件|篇|集|间|台|套|块|斤|公里|公斤|米|页|道|题|岁|节|次|门|杯|箱|盒|袋|楼|号|桌|轮|组|期|折|瓶",
  "棵|辆|层|年?级|小时|分钟|%|平米|平方|千米|天",
].join("|");

export const DIGITS = "一二三四五六七八九";

/** A number with what it counts is a word as well: 8点30人聚餐 begins at eight. */
const COUNTED = [
  String.raw`(?<![周期拜])(?:\d\d?|[二三四五]?十[${DIGITS}]?)(?:${THINGS}|元|周年)`,
  // A blank before the number alone parts it from what it would count: 8点30 个人述职.
  String.raw`(?<=\s)\d\d?\s(?:${THINGS}|元)`,
  `[${DIGITS}](?:${THINGS})`,
].join("|");

export const ORDINARY_WORDS = `${WORDS}|${COUNTED}`;

/** The words, each unless the next one begins with its last sign. */
export function uncut(words: string) {
  const cutBy = (later: string) => `(?<!(?=${later}).)`;
  return `(?:${words})${cutBy(`(?:${WORDS}|明[天日]|本[周月])${cutBy(WORDS)}`)}`;
}
