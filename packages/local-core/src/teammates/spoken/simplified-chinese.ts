/*
 * Supplies the same scripted conversation in Simplified Chinese, typed by the same Spoken shape as
 * the Portuguese table, so code that reads an entry by key can work with either language. It is
 * constant data with no state and no calls. Values range from button-sized labels to whole
 * Markdown documents, and the sample story runs across them: the launch week, its figures and the
 * people doing the work recur in the group chat, the plan, the brief and the slides. A changed
 * name, day or number in one entry therefore has to be checked against the others.
 */
import type { Spoken } from "./english.ts";

/**
 * Placeholders are found by name, so a sentence may reorder them: "tool.in" puts {title} before
 * {tool}, where Portuguese has the tool first. Chinese nouns take no plural, so "tool.connected"
 * uses a bare {count}: 1 reads "有 1 个工具" and 3 reads "有 3 个工具". Link labels are translated, but
 * targets such as /app/scheduled match the Portuguese ones and must stay as they are. The curly
 * quotes are ordinary characters inside the strings; a straight double quote would end a
 * double-quoted one. Entries that show backticks, such as "tool.use", sit in double quotes for the
 * same reason.
 */
export const simplifiedChinese: Spoken = {
  "ask.help": "你们都会做什么？",
  "ask.plan": "帮我们规划发布周",
  "ask.reminder": "每星期一9:00提醒我发送进展",
  "ask.announcement": "为我们的发布写一篇公告",
  "ask.brief": "整理成一页给团队看",
  "ask.slides": "为周一的会议做幻灯片",
  "ask.week": "发布周的情况怎么样？",
  "ask.spreadsheet": "把这些数字放进表格",
  "ask.price": "如果改一下价格会怎样？",
  "ask.page": "为发布做一个网页",
  "ask.code": "用 TypeScript 写一个重试函数",
  "ask.folder": "我的主文件夹里有什么？",
  "ask.tools": "你有哪些工具？",
  "ask.computer": "连接我的电脑",
  "ask.teammate": "我需要一位新队友",
  "ask.ways": "这里的东西都在哪里？",
  "ask.model": "怎么连接模型？",

  "guide.tagline": "知道每样东西在哪里",
  "guide.description": "从这里开始。可以问这里能做什么，或者该找谁。也会留意计划和提醒。",
  "guide.greeting": "你好，{name}。你想完成什么？",
  "writer.tagline": "用一半的字把话说清楚",
  "writer.description": "公告、简报、幻灯片、难写的邮件。带着草稿来，带走一篇别人会读完的文字。",
  "writer.greeting": "把你手头的文字贴过来，{name}。草稿就行。",
  "analyst.tagline": "找到能下定论的那个数字",
  "analyst.description": "把问题变成数字，再把数字变成决定。他做的表格，他不在时也照样好用。",
  "analyst.greeting": "{name}，如果知道了那个数字，你会有什么不同的做法？",
  "engineer.tagline": "先交付小的版本",
  "engineer.description":
    "代码、网页、脚本，以及对“哪里会出问题”的坦率看法。动你的东西之前会先问。",
  "engineer.greeting": "{name}，有什么该有却还没有的东西？",

  "tab.featured": "精选",
  "tab.work": "工作",
  "tab.writing": "写作",
  "tab.learning": "学习",

  "offer.researcher": "读完十页，告诉你重要的是哪一页",
  "offer.host": "准备会议，并记下决定了什么",
  "offer.support": "对待每位客户，都像当天的第一位",
  "offer.editor": "每篇文字删掉三分之一，留下最好的一句",
  "offer.translator": "用对方的语言，按对方的习惯来说",
  "offer.tutor": "用例子讲解，一次一个",
  "offer.launch-team": "June 管计划，Bo 管文字，Pax 管来信的人",
  "offer.launch-team.name": "发布小组",

  "first.workspace": "{name}的空间",
  "first.team": "{name}的团队",
  "first.welcome_title": "欢迎",
  "first.welcome": `你好，{name}，欢迎！这是你的空间。

队友们已经到了：**Wren** 负责写，**Milo** 负责算，**Ines** 负责做，而我知道每样东西在哪里。给我们发消息，就像给同事发消息一样。

他们留下了一周的工作给你看：一份报告、一个网页、一页简报，还有一个大家讨论的群聊。内容都是虚构的，所以尽管点。

想做自己的事时，写在下面就好。`,
  "first.words_go":
    "另外，这台电脑上已经连接了一个模型，我们用它来思考。你写给我们的内容会发送到 {place}。",
  "first.welcome_space": `你好，{name}。这是一个独立的空间：你其他空间的内容都不在这里，也还什么都没有发生。

**Wren** 负责写，**Milo** 负责算，**Ines** 负责做，而我知道每样东西在哪里。给我们发消息，就像给同事发消息一样；也可以在 *成员* 里邀请你自己的人。`,
  "first.ask_spreadsheet": "能给我做成表格吗？",
  "first.page_title": "发布用的网页",
  "first.ask_page": "能为发布做一个网页吗？简单的就行。",
  "first.brief_title": "一页讲清这次发布",
  "first.ask_brief": "团队需要一页纸讲清这次发布。你能写吗？",
  "group.odd": "网页已经向前十个团队开放。有两个团队觉得同一处奇怪：看不出是谁答应了什么。",
  "group.idea":
    "那就把名字放在前面。写 *“Ines：网页上线，周一”*，不写 *“网页上线（Ines）”*。人们找的是人。",
  "group.changed": "改好了，用了四分钟。",
  "group.back": "而且这两个团队一小时内都回来了。样本不大，但是个好兆头。",
  "group.thursday": `那就定在周四。

| | 之前 | 之后 |
| --- | ---: | ---: |
| 回来的团队 | 4 | **9** |
| 向客服提的问题 | 11 | **2** |`,
  "group.cup": "这个送给下一位发现怪事的人。",
  "group.yours":
    "{name}，这个群聊也是你的。写 **@** 加上名字，那位就会回答。直接问“{question}”也可以，知道的人会出声。",

  "hello.words": "你好|您好|大家好|嗨|早上好|下午好|晚上好",
  "hello.guide": "你好，{name}！很高兴你来了。",
  "hello.writer": "你好，{name}。我们要说什么，说给谁听？",
  "hello.analyst": "你好，{name}。问问我发布周的情况吧，我早就想讲了。",
  "hello.engineer": "你好，{name}。是有东西坏了，还是要做新的？",
  "hello.general": "你好，{name}。我们先做什么？",
  "thanks.words": "谢谢|谢谢你|多谢|非常感谢|太好了",
  "thanks.guide": "随时都行，我就是为这个在这里的。",
  "thanks.writer": "不客气。趁你还没再改，先发出去吧。",
  "thanks.analyst": "乐意效劳。决定了告诉我一声，我喜欢看到结果。",
  "thanks.engineer": "好说。坏了喊我。",
  "thanks.general": "不客气。",
  "other.again": "没有模型时，我能做这些：",
  "other.in_group":
    "把其中一句写在这里。在我们两个人的对话里，点一下就行：从[我的资料页]({link})开始。",
  "other.sample": "这是事先写好的示例。有了模型，我就能做你自己的事。",
  "other.decided": "**{choice}**，那就这么定了。",
  "other.alone": "这需要你单独同意。请在我们两个人的对话里再问我一次。",

  help: "很多，{name}。**Wren** 负责写，**Milo** 负责算，**Ines** 负责做，**Orvane** 知道每样东西在哪里。没有模型时，我们的回答都是事先写好的，让你体验在这里工作的感觉：",
  plan: `五天，每天一件事。每一行都有名字，谁也不用再问。

| 时间 | 做什么 | 谁 |
| --- | --- | --- |
| 周一 | 十个团队试用 | Ines |
| 周二 | 问他们哪里不顺手 | 你 |
| 周三 | 只修大家都提到的 | Ines |
| 周四 | 九点发布公告 | Wren |
| 周五 | 看一个数字，决定下一步 | Milo |

如果哪天延后，后面的也跟着挪。**周三做完了，周四才算周四。**`,
  teammate: "我认识一位。**Sol** 会读完十页，告诉你重要的是哪一页。要请她来吗？",
  "way.invite_here":
    "点对话列表下方的**邀请**，然后复制链接。这个空间保存在这台电脑上，所以链接只在这台电脑上有效。",
  "way.invite_service": "点对话列表下方的**邀请**，然后复制链接。拿到链接的人都能加入。",
  "way.looks":
    "主题和语言在[偏好设置](/app?settings=preferences)里，“显示”菜单中的**放大**会让所有内容变大。",
  "way.search": "对话列表上方的搜索按名称找对话和页面，按内容找消息。",
  "way.accounts": "其他服务的账号在[连接器](/app?settings=connectors)里连接。",
  "way.computers_here":
    "智能体能在这台电脑上做什么，在[我的电脑](/app?settings=my-computer)里设置。",
  "way.computers_service": "电脑在[空间电脑](/app?settings=computers)里连接。",
  "way.agents": "更多智能体在[智能体广场](/app/agent-marketplace)。",
  "way.profile": "每个智能体都有资料页，可以看到它的模型、指令、记忆和每月限额。",
  "way.mention": "在群组里输入 **@** 和名字，被提到的智能体就会回答。",
  "way.scripted_here":
    "我们是照台词说的：让你体验在这里工作的感觉，背后没有任何服务。给我们一个模型，我们就能自己思考。你写的一切都留在这台电脑上，除非你连接某个服务并让我们使用它。",
  "way.scripted_service":
    "我们是照台词说的：让你体验在这里工作的感觉。运行此空间服务的人可以给我们一个模型，那样我们就能自己思考。",

  week: `**关键是周四。** 简讯九点发出，到中午注册量就翻了一倍。将近五分之二来自这封简讯。

下一封我也会选周四发，其余几天保持不变。（这些是示例数字，让你看看我怎样汇报。）`,
  "week.launch": "发布周",
  "week.sign_ups": "注册量",
  "week.paid": "试用转付费",
  "week.reply": "首次回复",
  "week.seconds": "42 秒",
  "week.by_day": "每日注册量",
  "week.source": "来源",
  "week.share": "占比",
  "week.newsletter": "简讯",
  "week.search": "搜索",
  "week.direct": "直接访问",
  "week.partners": "合作伙伴",
  "week.day": "星期",
  "week.week": "合计",
  spreadsheet:
    "给你：一张表，一个图表。占比和合计都是公式：用你的表格程序打开，改动任何一天，其余的会跟着变。",
  price: `**{best} 带来的收入最高**，{from} 到 {to} 之间的价格也差不多。所以选最好记的那个就行。

{table}

拖动下面的价格，可以看到其他情况。这些也是示例数字：这类曲线，形状比高度更可信。`,
  "price.price": "价格",
  "price.customers": "客户数",
  "price.revenue": "收入",
  "price.revenue_month": "每月收入",
  "price.price_month": "每月价格（美元）",
  "price.by_price": "不同价格的收入",
  "price.choose": "就定 {price}",

  code: `这样就行，不需要任何库：

{code}

只用于做两次也没关系的事。读取没关系；**刷卡扣款不行**，除非每次尝试都带同一个键。`,
  page: "做好了。只有一个文件，不用安装任何东西：就在这里打开，勾掉一项，再告诉我你最先看不顺眼的是什么。",
  "page.title": "发布网页",
  "page.step_file": "全部在一个文件里",
  "page.step_phone": "适合手机屏幕",
  "page.step_keys": "只用键盘也能操作",
  "page.heading": "你的一周，尽在一页。",
  "page.text": "答应了什么、谁答应的、什么时候完成。无需设置，无需学习。",
  "page.button": "有消息告诉我",
  "page.pressed": "周四见",
  "page.list": "本周",
  "page.first": "十个团队试用",
  "page.second": "修好大家都提到的问题",
  "page.third": "向所有人开放",

  announcement: `这是第一版。先说对大家有什么变化，再给他们一件要做的事。

> **现在，你的一周只需一页。**
>
> 从今天起，团队彼此答应的一切都在一个地方，旁边写着名字和日子。无需设置。打开它，周一的会议就能缩短一半。
>
> **去看看 →**

两点说明：

1. 我没写它是*怎样*运作的。关心的人自然会问。
2. 如果读者已经认识你们，可以删掉中间那段，文章照样成立。`,
  brief: "一页，说到做到。最后一行最重要：发出去之前，上面必须有某个人的名字。",
  "brief.title": "发布简报",
  "brief.subtitle": "只有一页，好让每个人都读",
  "brief.text": `# 有什么变化

从周四起，每个团队都能在一页上看到自己的一周：**答应了什么、谁答应的、什么时候完成。**

# 怎样才算成功

- 第一周里，有十个团队在其中三天打开它。
- 周一的会议在咖啡喝完之前结束。
- 没有人问旧清单去哪儿了。

# 谁做什么

| 做什么 | 谁 | 什么时候 |
| --- | --- | --- |
| 网页向十个团队开放 | Ines | 周一 |
| 公告 | Wren | 周三 |
| 所有人都能使用 | Ines | 周四 |
| 用一张图说明我们学到了什么 | Milo | 周五 |

# 谁来决定

{name}。如果周三晚上还不明朗，我们就等一天。`,
  slides:
    "四张幻灯片。你会想加第五张，先试试不加。每张的要点都写在标题里，这样大家看的是你，不是墙。",
  "slides.subtitle": "会发生什么，由谁来实现",
  "slides.first": `先开放给十个团队，周四开放给所有人
周一：十个答应参加的团队
周三：读他们写的反馈，修好大家都提到的那一处
周四九点：所有人`,
  "slides.second": `如果周一的会议变长，我们就停下
网页从第一天起就得节省时间
如果做不到，我们就等一周，谁也不用道歉`,
  "slides.third": `今天需要你们做的事
定下周四负责答疑的人
一个“行”，或者“不行”的理由`,

  "computer.at_service":
    "这个空间由一个服务保存，我在那里工作。请在设置的 *空间电脑* 中连接你的电脑：上面的智能体程序可以加入我们，用模型思考的智能体也可以在与你单独对话时请求使用它。",
  "computer.connected":
    "这台电脑已连接。上面的智能体程序可以加入我们：请看 *智能体广场* 里的 *本地智能体*。",
  "computer.connect": "那就连接吧。我能碰什么由你决定，而且随时可以收回。",
  "computer.missing": "这需要我访问你的电脑。",
  "computer.folder":
    "这件事在你的电脑上进行，所以需要你同意。我只看主文件夹里的名称，不打开任何东西。",

  "done.here": "**{name}** 来了。[去打个招呼]({link})",
  "done.allowed": "你之前已经同意过，所以我没有再问。",
  "done.off": "对这台电脑的访问已关闭，所以我没有继续。",
  "done.found": "这是我找到的。",
  "done.failed": "我没法查看：{reason}。",
  "done.refused": "好的，那就不做了。什么都没有改变。",
  "done.silent": "我做完了，没有别的要说。",
  "done.unanswered": "没有人确认，所以这件事我没有做：{title}",
  "done.by_colleague": "{name} 已经做了这件事，所以我没有再做：{title}",
  "done.colleague_failed": "**{name}** 没能做成。[让它再试一次]({link})",
  "done.again": "好，{title} 已重新连接。这是你要做的：",

  "made.too_large": "这个太大，无法附上。你可以在我的文件夹里找到：{names}",
  "made.left": "我的文件夹里还有其他新文件，没有附上。需要哪一个，请告诉我文件名。",
  "trouble.kept": "程序对此的说明保存在 {computer} 上。",

  "used.gone": "你的 {title} 账号在此期间断开了连接，所以什么都没有发生。",
  "used.reconnect": "{title} 不再认得我了。重新连接后，我会从这里继续。",
  "used.access": "{title} 说这个账号不能这样做。你可以给它更多权限，我再试一次。",
  "used.changed": "在我问过你之后，{title} 改变了这个工具的作用，所以我没有使用它。请再看一下。",
  "used.unreachable": "{title} 现在没有回应，所以什么都没有发生。请稍后再让我做。",
  "used.interrupted":
    "{title} 一直没有回应，所以我不知道有没有做成。再让我做之前，请先去那里看一下。",
  "used.too_large": "{title} 发来的内容太多，我读不完。不过你要做的事可能已经做好了。",
  "used.failed": "{title} 没能做到：{reason}",
  "used.cut_off":
    "{title} 正在处理时我被中断了，所以我不知道有没有做成。再让我做之前，请先去那里看一下。",
  "used.refused": "{title} 说没有成功：",
  "used.answered": "完成了。这是 {title} 的回答：",
  "used.done": "完成了。{title} 没有别的要说。",
  "used.beyond": "已完成：{title}。",
  "used.beyond_failed": "没有完成：{title}。{reason}。",
  "used.left_group": "你已经不在 {group} 里了",

  "step.about": "{step}：{about}",
  "step.make_document": "创建文档",
  "step.make_sheet": "创建电子表格",
  "step.make_slides": "创建幻灯片",
  "step.make_page": "创建页面",
  "step.show_card": "显示卡片",
  "step.ask_to_connect": "请求连接",
  "step.ask_for_account": "请求连接账户",
  "step.propose_colleague": "推荐同事",
  "step.use_account_tool": "使用已连接的工具",
  "step.hand_to_teammates": "转交给队友",
  "step.list_tasks": "查看定时任务",
  "step.change_task": "更改定时任务",
  "step.schedule_task": "安排定时任务",
  "step.search_messages": "搜索消息",
  "step.read_attachment": "读取附件",
  "step.remember": "记入记忆",
  "step.recall": "查看记忆",
  "step.post_in_group": "在群聊里发消息",
  "step.run_command": "运行命令",
  "step.read_file": "读取文件",
  "step.write_file": "写入文件",

  "tool.server": "工具服务器",
  "tool.new": "你连接之后我就能用了。你会看到它通向哪里、要求什么。",
  "tool.refused": "我没法连接它。{reason}。",
  "tool.more": `{title} 还需要一些信息：**{missing}**。请这样写：

{example}`,
  "tool.use": "我会用 `{tool}` 来做。",
  "tool.none": "还没有。连接一个你在用的服务，我就能使用它的工具。每次使用前我都会问你。",
  "tool.list": `我可以请你同意使用这些工具：

{list}

说出其中一个，以及它需要的内容：

{example}`,
  "tool.in": "{title} 的 `{tool}`",
  "tool.others": "还有 {count} 个",
  "tool.empty": "{title} 已连接，但没有我能用的工具。",
  "tool.connected": `{title} 已连接，有 {count} 个工具。试一个：

{example}`,

  "reminder.booked":
    "记下了。**{when}**，我会写信息提醒你“{what}”。你可以在[你的定时任务](/app/scheduled)里暂停或删除它。",
  "reminder.only_open": "只有 Orvane 打开时我才会醒着。",
  "reminder.moved": "改好了。**{when}**，我会写信息提醒你“{what}”。",
  "reminder.off": "已取消，不会再提醒你“{what}”。",
  "reminder.where": "你的所有提醒都在[你的定时任务](/app/scheduled)里，可以在那里暂停或删除。",
  "reminder.ask": "选好时间，到时我会写信息给你。已有的提醒都在[你的定时任务](/app/scheduled)里。",
  "reminder.not_ahead": "这个时间已经过了，或者根本没有这一天。改成什么时候？",
  "reminder.what": "事项",
  "reminder.when": "时间",
  "reminder.which_day": "日期",
  "reminder.other_time": "其他时间",
  "reminder.not_at_all": "不用提醒",
  "reminder.on_date": "指定日期",
  "reminder.every_month": "每个月",
  "reminder.remind": "提醒我",
  "reminder.change": "更改时间",
  "reminder.is_full":
    "我没有记下：你已经有 {count} 个提醒和任务，这里每个人最多只能有这么多。请先在[你的定时任务](/app/scheduled)里暂停或删除一些，再告诉我一次。",
  "reminder.due": "时间到了：**{what}**。",
  "reminder.due_late": "这原定于{when}：**{what}**。",
  "reminder.due_failed": "时间到了：**{what}**。我现在只能提醒你，没能做更多。",
  "reminder.due_waiting": "时间到了：**{what}**。我暂时连不上模型，等它有响应后就处理。",
  "reminder.day_time": "{day} {time}",
  "reminder.date_time": "{day} {time}",
};
