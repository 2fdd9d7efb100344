/**
 * Short conversations between people called a, b, c and so on. "@b" mentions one of them, "@0" everybody, and "[微笑]" is
 * an emoticon. A line that begins with "!" stands for a picture, a file or the like.
 */
export const projectTalks = read(`
a 早上好，今天的重点是核心库的第三轮迁移演练，十点开始
b 收到，压测环境已经准备好了
c 备份昨晚两点跑完，校验通过
a 好的，@d 割接脚本再过一遍，回滚步骤也要写进去
d 没问题，中午前发出来

b 压测结果出来了，峰值 12,800 TPS，比上一轮高了 18%
b !picture 1000x250 压测曲线
a 不错！延迟呢？
b P99 在 46 ms，第三分钟有一个尖峰，怀疑是日志刷盘
c 那台机器的磁盘确实慢一点，我下午换掉
a [强]

d 割接方案改到第三版了，大家看看
d !file 平台迁移割接方案v3.docx 482133
a 第 4 节的时间窗口要和运行保障组再确认
c 周六 22:00 到次日 04:00，我们已经报备了
d 好，我更新一下
a 辛苦了 @d

c 报警：预发环境网关 5xx 升高，正在看
c !picture 640x400 网关监控
b 是我刚才的压测流量，没走限流，抱歉 [捂脸]
c 吓我一跳……已恢复
a 以后压测前在群里说一声

a 会议纪要在这里，有遗漏直接补充
a !link 迁移专项第 12 次例会纪要|风险 3 项，待办 7 项，下次例会周四 15:00|https://docs.qinghe.example/minutes/12
b 待办第 2 条负责人应该是我
a 已改

b 有人动过测试库的索引吗？查询突然变慢了
d 我昨天删了两个重复的，可能误删了一个，马上加回来
b 好了，恢复到 20 ms 以内
d 对不住，下次先走评审 [抱拳]

a @0 周五 18:00 前请把各自模块的迁移清单填完
c 已填
b 已填
d 还差两张表，晚饭后补上
a [OK]

d 新的监控大屏初稿，求意见
d !picture 1280x720 监控大屏初稿
b 配色很舒服，告警区再醒目一点
a 左上角加上剩余时间
d 好嘞

c 机房今晚 23:00 更换 UPS 电池，预计 40 分钟，业务不受影响
a 收到，安排谁值守？
c 我和南星都在
a 注意安全，有情况随时打电话
c 有急事也可以直接找这位同事
c !contact b

b The vendor asks whether we can share the schema before Friday.
a Only the public part. @d could you prepare an export?
d Sure, tomorrow morning.
`);

/**
 * Only a, b and c speak here, so speakers run from 0 to 2, and a group needs three people to fill
 * the parts. A fourth letter would raise that number.
 */
export const officeTalks = read(`
a 明天下午三点在三楼会议室开部门例会，请准时参加
b 收到
c 收到，需要准备汇报吗？
a 每人三分钟，说说这周进展就行

b 食堂今天有新菜，糖醋小排，去晚了就没了
c 已经在排队的路上了 [偷笑]
a 帮我占个座

c 谁看到我的蓝色保温杯了？可能落在 305 了
b 在窗台上，我给你放前台了
c 太感谢了！[玫瑰]

a 体检报告可以领取了，在人力资源部 212
b 今天能去吗？
a 工作日 9:00 到 17:30 都可以

b 周末有人一起爬山吗？天气不错
b !picture 640x960 上次在山顶拍的
b !video sunrise|山上的日出|640x360|6
b !video summit|登顶|360x640|4
c 好漂亮！算我一个
a 我要带娃，下次一定

c 新版差旅报销单，旧的从下月起不再使用
c !file 差旅报销单（2.0）.xlsx 38912
a 谢谢，已经下载
b 高铁票还需要贴纸质的吗？
c 不用，上传电子行程单就行

a 大家注意：下周一起东门施工，开车的同事请走南门
b 好的
c !location 南门停车场|青禾路 18 号|31.2304|121.4737

b 打印机又卡纸了……
a 报修了，师傅半小时后到
b 救星！[合十]
`);

/**
 * Between two people, a and b, so speakers are 0 and 1. Either of them may open a talk.
 */
export const privateTalks = read(`
a 在吗？想请教一个接口的问题
b 在的，你说
a 批量查询最多一次能传多少个 id？
b 500 个，超过了要分批
a 明白了，谢谢！
b 客气 [微笑]

b 材料我看完了，第二部分的数据再核对一下
a 好的，我今天下班前改好发你
b 不急，明早也行

a !voice 下午的评审你能来吗？会议室改到B302了
b 两点有个会，大概两点半能到
a 那我们先讲背景，等你来再过方案
a !authorisation 会议|邀请你使用会议
b [OK]

a !file 数据治理周报.pdf 1258291
a 周报发你了，有空看看
b 收到，图表比上周清楚多了

b 晚上一起吃饭？楼下新开了一家面馆
a 好呀，六点半门口见
b 不见不散
a [耶]

a !picture 800x600 白板照片
a 刚才讨论的草图，怕忘了
b !voice 太好了，我正想找这个
b 我整理成文档

b 生日快乐！[蛋糕][庆祝]
b !redPacket 生日红包已发出，请在手机上领取
a 哈哈谢谢，你居然记得
b 系统提醒的 [破涕为笑]

a Could you join the call with Larkfield at four?
b Yes. Do we have the agenda?
a !link Agenda: calibration data|Three topics, 45 minutes|https://docs.qinghe.example/agenda/larkfield
b Great, see you there.
`);

/**
 * `speaker` counts from 0. `text` still has its notation, such as "!file" or "[微笑]", which is not
 * interpreted here.
 */
export interface Line {
  speaker: number;
  text: string;
}

/**
 * A function declaration, so the constants above can call it while the module loads. One empty
 * line separates talks, and each line is a letter, a space and the text: "b 收到" becomes speaker 1
 * with "收到". Two empty lines in a row would leave a line without a letter, and loading would fail.
 */
function read(talks: string): Line[][] {
  return talks
    .trim()
    .split("\n\n")
    .map((talk) => talk.split("\n").map((line) => ({ speaker: speakerNamed(line[0]!), text: line.slice(2) })));
}

export function speakerNamed(letter: string): number {
  return letter.charCodeAt(0) - "a".charCodeAt(0);
}
