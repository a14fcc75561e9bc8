/*
 * Supplies the Traditional Chinese side of the same lookup, which spoken.ts files under "zh-HK". A
 * key and a locale go into say, and the text found here comes out with its placeholders filled.
 * When saidIn tries to recognise a typed phrase, it goes through the person's own locale first and
 * then the catalogs in their listed order, where "zh-CN" stands before "zh-HK". A phrase that both
 * Chinese tables hold is therefore credited to this one for a person whose locale is "zh-HK", and
 * to the simplified one for a person who uses neither.
 */
import type { Spoken } from "./english.ts";

/**
 * Punctuation here affects how texts are joined. together looks at the first sentence alone: if it
 * ends in "。", as "done.found" does, the next follows without a space, and any other ending puts
 * spaces between them all. "done.failed" adds its own "。" after {reason}, so a reason that brings
 * a full stop ends up with two, while "used.failed" adds none. "tool.connected" needs no plural
 * branches, because {count} 個 reads the same for 1 and 3. "reminder.day_time" and
 * "reminder.date_time" have equal text here but remain separate keys, since Spanish puts "el"
 * before the date.
 */
export const traditionalChinese: Spoken = {
  "ask.help": "你們都會做甚麼？",
  "ask.plan": "幫我們規劃發佈週",
  "ask.reminder": "每星期一9:00提醒我傳送進度",
  "ask.announcement": "為我們的發佈寫一篇公告",
  "ask.brief": "整理成一頁給團隊看",
  "ask.slides": "為星期一的會議做簡報",
  "ask.week": "發佈週的情況怎麼樣？",
  "ask.spreadsheet": "把這些數字放進試算表",
  "ask.price": "如果改一改價錢會怎樣？",
  "ask.page": "為發佈做一個網頁",
  "ask.code": "用 TypeScript 寫一個重試函式",
  "ask.folder": "我的個人資料夾裏有甚麼？",
  "ask.tools": "你有哪些工具？",
  "ask.computer": "連接我的電腦",
  "ask.teammate": "我需要一位新隊友",
  "ask.ways": "這裏的東西都在哪裏？",
  "ask.model": "怎樣連接模型？",

  "guide.tagline": "知道每樣東西在哪裏",
  "guide.description": "由這裏開始。可以問這裏能做甚麼，或者該找誰。也會留意計劃和提醒。",
  "guide.greeting": "你好，{name}。你想完成甚麼？",
  "writer.tagline": "用一半的字把話說清楚",
  "writer.description": "公告、摘要、簡報、難寫的電郵。帶草稿來，帶走一篇別人會讀完的文字。",
  "writer.greeting": "把你手頭的文字貼過來，{name}。草稿就可以。",
  "analyst.tagline": "找出能一錘定音的那個數字",
  "analyst.description": "把問題變成數字，再把數字變成決定。他做的試算表，他不在時也照樣好用。",
  "analyst.greeting": "{name}，如果知道了那個數字，你會有甚麼不同的做法？",
  "engineer.tagline": "先交付小的版本",
  "engineer.description":
    "程式碼、網頁、指令碼，以及對「哪裏會出問題」的坦率看法。動你的東西之前會先問。",
  "engineer.greeting": "{name}，有甚麼該有卻還沒有的東西？",

  "tab.featured": "精選",
  "tab.work": "工作",
  "tab.writing": "寫作",
  "tab.learning": "學習",

  "offer.researcher": "讀完十頁，告訴你重要的是哪一頁",
  "offer.host": "準備會議，並記下決定了甚麼",
  "offer.support": "對待每位客戶，都像當天的第一位",
  "offer.editor": "每篇文字刪去三分之一，留下最好的一句",
  "offer.translator": "用對方的語言，按對方的習慣來說",
  "offer.tutor": "用例子講解，一次一個",
  "offer.launch-team": "June 管計劃，Bo 管文字，Pax 管來信的人",
  "offer.launch-team.name": "發佈小組",

  "first.workspace": "{name}的空間",
  "first.team": "{name}的團隊",
  "first.welcome_title": "歡迎",
  "first.welcome": `你好，{name}，歡迎！這是你的空間。

隊友們已經到了：**Wren** 負責寫，**Milo** 負責計，**Ines** 負責做，而我知道每樣東西在哪裏。傳訊息給我們，就像傳給同事一樣。

他們留下了一星期的工作給你看：一份報告、一個網頁、一頁摘要，還有一個大家討論的群組。內容都是虛構的，所以儘管按。

想做自己的事時，寫在下面就可以。`,
  "first.words_go":
    "另外，這部電腦已連接了一個模型，我們用它來思考。你寫給我們的內容會傳送到 {place}。",
  "first.welcome_space": `你好，{name}。這是一個獨立的空間：你其他空間的內容都不在這裏，也還甚麼都沒有發生。

**Wren** 負責寫，**Milo** 負責計，**Ines** 負責做，而我知道每樣東西在哪裏。傳訊息給我們，就像傳給同事一樣；也可以在 *成員* 裏邀請你自己的人。`,
  "first.ask_spreadsheet": "可以給我做成試算表嗎？",
  "first.page_title": "發佈用的網頁",
  "first.ask_page": "可以為發佈做一個網頁嗎？簡單的就可以。",
  "first.brief_title": "一頁講清這次發佈",
  "first.ask_brief": "團隊需要一頁紙講清這次發佈。你能寫嗎？",
  "group.odd": "網頁已經向首十個團隊開放。有兩個團隊覺得同一處奇怪：看不出是誰答應了甚麼。",
  "group.idea":
    "那就把名字放在前面。寫 *「Ines：網頁上線，星期一」*，不寫 *「網頁上線（Ines）」*。人們找的是人。",
  "group.changed": "改好了，用了四分鐘。",
  "group.back": "而且這兩個團隊一小時內都回來了。樣本不大，但是個好兆頭。",
  "group.thursday": `那就定在星期四。

| | 之前 | 之後 |
| --- | ---: | ---: |
| 回來的團隊 | 4 | **9** |
| 向客戶服務提的問題 | 11 | **2** |`,
  "group.cup": "這個送給下一位發現怪事的人。",
  "group.yours":
    "{name}，這個群組也是你的。寫 **@** 加上名字，那位就會回答。直接問「{question}」也可以，知道的人會出聲。",

  "hello.words": "你好|您好|大家好|嗨|早晨|早安|午安|晚安",
  "hello.guide": "你好，{name}！很高興你來了。",
  "hello.writer": "你好，{name}。我們要說甚麼，說給誰聽？",
  "hello.analyst": "你好，{name}。問問我發佈週的情況吧，我早就想講了。",
  "hello.engineer": "你好，{name}。是有東西壞了，還是要做新的？",
  "hello.general": "你好，{name}。我們先做甚麼？",
  "thanks.words": "謝謝|謝謝你|多謝|唔該|太好了",
  "thanks.guide": "隨時都可以，我就是為這個在這裏的。",
  "thanks.writer": "不用客氣。趁你還沒再改，先發出去吧。",
  "thanks.analyst": "樂意效勞。決定了告訴我一聲，我喜歡看到結果。",
  "thanks.engineer": "小事。壞了叫我。",
  "thanks.general": "不用客氣。",
  "other.again": "沒有模型時，我能做這些：",
  "other.in_group":
    "把其中一句寫在這裏。在我們兩個人的對話裏，按一下就可以：從[我的資料頁]({link})開始。",
  "other.sample": "這是事先寫好的範例。有了模型，我就能做你自己的事。",
  "other.decided": "**{choice}**，那就這樣定了。",
  "other.alone": "這需要你單獨同意。請在我們兩個人的對話裏再問我一次。",

  help: "很多，{name}。**Wren** 負責寫，**Milo** 負責計，**Ines** 負責做，**Orvane** 知道每樣東西在哪裏。沒有模型時，我們的回答都是事先寫好的，讓你體驗在這裏工作的感覺：",
  plan: `五天，每天一件事。每一行都有名字，誰也不用再問。

| 時間 | 做甚麼 | 誰 |
| --- | --- | --- |
| 星期一 | 十個團隊試用 | Ines |
| 星期二 | 問他們哪裏不順手 | 你 |
| 星期三 | 只修大家都提到的 | Ines |
| 星期四 | 九點發佈公告 | Wren |
| 星期五 | 看一個數字，決定下一步 | Milo |

如果哪天延後，後面的也跟着移。**星期三做完了，星期四才算星期四。**`,
  teammate: "我認識一位。**Sol** 會讀完十頁，告訴你重要的是哪一頁。要請她來嗎？",
  "way.invite_here":
    "按對話清單下方的**邀請**，然後複製連結。這個空間儲存在這部電腦上，所以連結只在這部電腦上有效。",
  "way.invite_service": "按對話清單下方的**邀請**，然後複製連結。拿到連結的人都能加入。",
  "way.looks":
    "主題和語言在[偏好設定](/app?settings=preferences)裏，「顯示」選單中的**放大**會讓所有內容變大。",
  "way.search": "對話清單上方的搜尋按名稱找對話和頁面，按內容找訊息。",
  "way.accounts": "其他服務的帳戶在[連接器](/app?settings=connectors)裡連接。",
  "way.computers_here":
    "智能體可以在這部電腦上做甚麼，在[我的電腦](/app?settings=my-computer)裡設定。",
  "way.computers_service": "電腦在[空間電腦](/app?settings=computers)裡連接。",
  "way.agents": "更多智能體在[智能體廣場](/app/agent-marketplace)。",
  "way.profile": "每個智能體都有資料頁，可以看到它的模型、指示、記憶和每月限額。",
  "way.mention": "在群組裡輸入 **@** 和名字，被提到的智能體就會回答。",
  "way.scripted_here":
    "我們是照台詞說的：讓你體驗在這裏工作的感覺，背後沒有任何服務。給我們一個模型，我們就能自己思考。你寫的一切都留在這部電腦上，除非你連接某個服務並叫我們使用它。",
  "way.scripted_service":
    "我們是照台詞說的：讓你體驗在這裏工作的感覺。運行此空間服務的人可以給我們一個模型，那樣我們就能自己思考。",

  week: `**關鍵是星期四。** 通訊九點發出，到中午登記人數就多了一倍。接近五分之二來自這封通訊。

下一封我也會選星期四發，其餘幾天保持不變。（這些是示範數字，讓你看看我怎樣匯報。）`,
  "week.launch": "發佈週",
  "week.sign_ups": "登記人數",
  "week.paid": "試用轉付費",
  "week.reply": "首次回覆",
  "week.seconds": "42 秒",
  "week.by_day": "每日登記人數",
  "week.source": "來源",
  "week.share": "佔比",
  "week.newsletter": "通訊",
  "week.search": "搜尋",
  "week.direct": "直接瀏覽",
  "week.partners": "合作夥伴",
  "week.day": "星期",
  "week.week": "總計",
  spreadsheet:
    "給你：一張表，一個圖表。佔比和總計都是公式：用你的試算表程式開啟，改動任何一天，其餘的會跟着變。",
  price: `**{best} 帶來的收入最高**，{from} 到 {to} 之間的價錢也差不多。所以選最易記的那個就可以。

{table}

拖動下面的價錢，可以看到其他情況。這些也是示範數字：這類曲線，形狀比高度更可信。`,
  "price.price": "價錢",
  "price.customers": "客戶數",
  "price.revenue": "收入",
  "price.revenue_month": "每月收入",
  "price.price_month": "每月價錢（美元）",
  "price.by_price": "不同價錢的收入",
  "price.choose": "就定 {price}",

  code: `這樣就可以，不需要任何程式庫：

{code}

只用於做兩次也沒關係的事。讀取沒關係；**信用卡扣款不行**，除非每次嘗試都帶同一個鍵。`,
  page: "做好了。只有一個檔案，不用安裝任何東西：就在這裏開啟，剔掉一項，再告訴我你最先看不順眼的是甚麼。",
  "page.title": "發佈網頁",
  "page.step_file": "全部在一個檔案裏",
  "page.step_phone": "適合手機螢幕",
  "page.step_keys": "只用鍵盤也能操作",
  "page.heading": "你的一星期，盡在一頁。",
  "page.text": "答應了甚麼、誰答應的、甚麼時候完成。無需設定，無需學習。",
  "page.button": "有消息告訴我",
  "page.pressed": "星期四見",
  "page.list": "本星期",
  "page.first": "十個團隊試用",
  "page.second": "修好大家都提到的問題",
  "page.third": "向所有人開放",

  announcement: `這是第一版。先說對大家有甚麼變化，再給他們一件要做的事。

> **現在，你的一星期只需一頁。**
>
> 由今天起，團隊彼此答應的一切都在一個地方，旁邊寫着名字和日子。無需設定。打開它，星期一的會議就能縮短一半。
>
> **去看看 →**

兩點說明：

1. 我沒寫它是*怎樣*運作的。關心的人自然會問。
2. 如果讀者已經認識你們，可以刪去中間那段，文章照樣成立。`,
  brief: "一頁，說到做到。最後一行最重要：發出去之前，上面必須有某個人的名字。",
  "brief.title": "發佈摘要",
  "brief.subtitle": "只有一頁，好讓每個人都讀",
  "brief.text": `# 有甚麼變化

由星期四起，每個團隊都能在一頁上看到自己的一星期：**答應了甚麼、誰答應的、甚麼時候完成。**

# 怎樣才算成功

- 第一個星期裏，有十個團隊在其中三天打開它。
- 星期一的會議在咖啡喝完之前結束。
- 沒有人問舊清單去了哪裏。

# 誰做甚麼

| 做甚麼 | 誰 | 甚麼時候 |
| --- | --- | --- |
| 網頁向十個團隊開放 | Ines | 星期一 |
| 公告 | Wren | 星期三 |
| 所有人都能使用 | Ines | 星期四 |
| 用一張圖說明我們學到了甚麼 | Milo | 星期五 |

# 誰來決定

{name}。如果星期三晚上還不明朗，我們就等一天。`,
  slides:
    "四張投影片。你會想加第五張，先試試不加。每張的要點都寫在標題裏，這樣大家看的是你，不是牆。",
  "slides.subtitle": "會發生甚麼，由誰來實現",
  "slides.first": `先開放給十個團隊，星期四開放給所有人
星期一：十個答應參加的團隊
星期三：讀他們寫的意見，修好大家都提到的那一處
星期四九點：所有人`,
  "slides.second": `如果星期一的會議變長，我們就停下
網頁由第一天起就要節省時間
如果做不到，我們就等一個星期，誰也不用道歉`,
  "slides.third": `今天需要你們做的事
定下星期四負責解答問題的人
一個「好」，或者「不好」的理由`,

  "computer.at_service":
    "這個空間由一個服務儲存，我在那裏工作。請在設定的 *空間電腦* 中連接你的電腦：上面的智能體程式可以加入我們，用模型思考的智能體也可以在與你單獨對話時請求使用它。",
  "computer.connected":
    "這部電腦已連接。上面的智能體程式可以加入我們：請看 *智能體廣場* 裏的 *本機智能體*。",
  "computer.connect": "那就連接吧。我能碰甚麼由你決定，而且隨時可以收回。",
  "computer.missing": "這需要我存取你的電腦。",
  "computer.folder":
    "這件事在你的電腦上進行，所以需要你同意。我只看個人資料夾裏的名稱，不開啟任何東西。",

  "done.here": "**{name}** 來了。[去打個招呼]({link})",
  "done.allowed": "你之前已經同意過，所以我沒有再問。",
  "done.off": "對這部電腦的存取已關閉，所以我沒有繼續。",
  "done.found": "這是我找到的。",
  "done.failed": "我沒法查看：{reason}。",
  "done.refused": "好的，那就不做了。甚麼都沒有改變。",
  "done.silent": "我做完了，沒有別的要說。",
  "done.unanswered": "沒有人確認，所以這件事我沒有做：{title}",
  "done.by_colleague": "{name} 已經做了這件事，所以我沒有再做：{title}",
  "done.colleague_failed": "**{name}** 沒能做成。[叫它再試一次]({link})",
  "done.again": "好，{title} 已重新連接。這是你要做的：",

  "made.too_large": "這個太大，無法附上。你可以在我的資料夾裏找到：{names}",
  "made.left": "我的資料夾裏還有其他新檔案，沒有附上。需要哪一個，請告訴我檔案名稱。",
  "trouble.kept": "程式對此的說明保存在 {computer} 上。",

  "used.gone": "你的 {title} 帳戶在此期間中斷了連接，所以甚麼都沒有發生。",
  "used.reconnect": "{title} 不再認得我了。重新連接後，我會從這裏繼續。",
  "used.access": "{title} 說這個帳戶不能這樣做。你可以給它更多權限，我再試一次。",
  "used.changed": "在我問過你之後，{title} 改變了這個工具的作用，所以我沒有使用它。請再看一下。",
  "used.unreachable": "{title} 現在沒有回應，所以甚麼都沒有發生。請稍後再叫我做。",
  "used.interrupted":
    "{title} 一直沒有回應，所以我不知道有沒有做成。再叫我做之前，請先去那裏看一下。",
  "used.too_large": "{title} 傳來的內容太多，我讀不完。不過你要做的事可能已經做好了。",
  "used.failed": "{title} 沒能做到：{reason}",
  "used.cut_off":
    "{title} 正在處理時我被中斷了，所以我不知道有沒有做成。再叫我做之前，請先去那裏看一下。",
  "used.refused": "{title} 說沒有成功：",
  "used.answered": "完成了。這是 {title} 的回答：",
  "used.done": "完成了。{title} 沒有別的要說。",
  "used.beyond": "已完成：{title}。",
  "used.beyond_failed": "沒有完成：{title}。{reason}。",
  "used.left_group": "你已經不在 {group} 裏了",

  "step.about": "{step}：{about}",
  "step.make_document": "建立文件",
  "step.make_sheet": "建立試算表",
  "step.make_slides": "建立簡報",
  "step.make_page": "建立頁面",
  "step.show_card": "顯示卡片",
  "step.ask_to_connect": "請求連接",
  "step.ask_for_account": "請求連接帳戶",
  "step.propose_colleague": "推薦同事",
  "step.use_account_tool": "使用已連接的工具",
  "step.hand_to_teammates": "轉交給隊友",
  "step.list_tasks": "查看定時任務",
  "step.change_task": "更改定時任務",
  "step.schedule_task": "安排定時任務",
  "step.search_messages": "搜尋訊息",
  "step.read_attachment": "讀取附件",
  "step.remember": "記入記憶",
  "step.recall": "查看記憶",
  "step.post_in_group": "在群組裏發訊息",
  "step.run_command": "執行指令",
  "step.read_file": "讀取檔案",
  "step.write_file": "寫入檔案",

  "tool.server": "工具伺服器",
  "tool.new": "你連接之後我就能用了。你會看到它通往哪裏、要求甚麼。",
  "tool.refused": "我沒法連接它。{reason}。",
  "tool.more": `{title} 還需要一些資料：**{missing}**。請這樣寫：

{example}`,
  "tool.use": "我會用 `{tool}` 來做。",
  "tool.none": "還沒有。連接一個你在用的服務，我就能使用它的工具。每次使用前我都會問你。",
  "tool.list": `我可以請你同意使用這些工具：

{list}

說出其中一個，以及它需要的內容：

{example}`,
  "tool.in": "{title} 的 `{tool}`",
  "tool.others": "還有 {count} 個",
  "tool.empty": "{title} 已連接，但沒有我能用的工具。",
  "tool.connected": `{title} 已連接，有 {count} 個工具。試一個：

{example}`,

  "reminder.booked":
    "記下了。**{when}**，我會寫訊息提醒你「{what}」。你可以在[你的定時任務](/app/scheduled)裡暫停或刪除它。",
  "reminder.only_open": "只有 Orvane 開啟時我才會醒著。",
  "reminder.moved": "改好了。**{when}**，我會寫訊息提醒你「{what}」。",
  "reminder.off": "已取消，不會再提醒你「{what}」。",
  "reminder.where": "你的所有提醒都在[你的定時任務](/app/scheduled)裡，可以在那裡暫停或刪除。",
  "reminder.ask": "選好時間，到時我會寫訊息給你。已有的提醒都在[你的定時任務](/app/scheduled)裡。",
  "reminder.not_ahead": "這個時間已經過了，或者根本沒有這一天。改成甚麼時候？",
  "reminder.what": "事項",
  "reminder.when": "時間",
  "reminder.which_day": "日期",
  "reminder.other_time": "其他時間",
  "reminder.not_at_all": "不用提醒",
  "reminder.on_date": "指定日期",
  "reminder.every_month": "每個月",
  "reminder.remind": "提醒我",
  "reminder.change": "更改時間",
  "reminder.is_full":
    "我沒有記下：你已經有 {count} 個提醒和任務，這裡每個人最多只能有這麼多。請先在[你的定時任務](/app/scheduled)裡暫停或刪除一些，再告訴我一次。",
  "reminder.due": "時間到了：**{what}**。",
  "reminder.due_late": "這原定於{when}：**{what}**。",
  "reminder.due_failed": "時間到了：**{what}**。我現在只能提醒你，未能做更多。",
  "reminder.due_waiting": "時間到了：**{what}**。我暫時連不上模型，等它有回應後就處理。",
  "reminder.day_time": "{day} {time}",
  "reminder.date_time": "{day} {time}",
};
