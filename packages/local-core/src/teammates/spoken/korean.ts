/*
 * Holds the Korean wording for what the teammates say and for the labels around it, as one flat
 * object from key to text. Nothing is computed here: a part in braces such as {name} or {title} is
 * plain text inside the string, left for whoever reads the entry to replace. The part of a key
 * before the dot groups entries by occasion, so a greeting, a finished step and a reminder each
 * have their own prefix. Many values carry Markdown, including tables, links and bold names, so
 * their punctuation and line breaks matter as much as their words. The import is type-only and
 * leaves nothing behind at run time.
 */
import type { Spoken } from "./english.ts";

/**
 * The annotation has the compiler check this object against Spoken, but it can't see inside the
 * strings: a misspelt {name} still compiles. Keep brace names, link paths and the | between
 * greeting words unchanged when rewording. Backtick texts keep every line break and leading space,
 * so indenting them would alter the message; their braces have no $ before them, so nothing is
 * substituted here. Korean particles depend on the final sound of the preceding word, which is
 * unknown for an inserted value, hence both forms: {title}이(가) reads 이 after 달력, which ends in a
 * consonant, and 가 after 메모, which ends in a vowel.
 */
export const korean: Spoken = {
  "ask.help": "여러분은 무엇을 할 수 있나요?",
  "ask.plan": "출시 주간 계획을 세워 주세요",
  "ask.reminder": "매주 월요일 9:00에 진행 상황 보내라고 알려줘",
  "ask.announcement": "출시 공지를 써 주세요",
  "ask.brief": "팀을 위해 한 페이지로 정리해 주세요",
  "ask.slides": "월요일 회의용 슬라이드를 만들어 주세요",
  "ask.week": "출시 주간은 어땠나요?",
  "ask.spreadsheet": "숫자를 스프레드시트에 넣어 주세요",
  "ask.price": "가격을 바꾸면 어떻게 될까요?",
  "ask.page": "출시용 웹페이지를 만들어 주세요",
  "ask.code": "TypeScript로 재시도 함수를 써 주세요",
  "ask.folder": "내 홈 폴더에는 무엇이 있나요?",
  "ask.tools": "어떤 도구가 있나요?",
  "ask.computer": "내 컴퓨터를 연결해 주세요",
  "ask.teammate": "새 동료가 필요해요",
  "ask.ways": "여기서는 무엇이 어디에 있나요?",
  "ask.model": "모델은 어떻게 연결하나요?",

  "guide.tagline": "무엇이 어디에 있는지 다 알아요",
  "guide.description":
    "여기서 시작하세요. 이곳에서 무엇을 할 수 있는지, 누구에게 부탁하면 되는지 물어보세요. 계획과 알림도 챙겨요.",
  "guide.greeting": "안녕하세요, {name} 님. 무엇을 해내고 싶으세요?",
  "writer.tagline": "절반의 말로 전해요",
  "writer.description":
    "공지, 요약, 슬라이드, 쓰기 어려운 이메일. 초안을 가져오시면 사람들이 끝까지 읽는 글로 돌려드려요.",
  "writer.greeting": "가지고 있는 글을 붙여 넣어 주세요, {name} 님. 초안도 괜찮아요.",
  "analyst.tagline": "결론을 내려 주는 숫자를 찾아요",
  "analyst.description":
    "질문을 숫자로, 숫자를 결정으로 바꿔요. 자리를 비워도 계속 잘 돌아가는 스프레드시트를 만들어요.",
  "analyst.greeting": "{name} 님, 그 숫자를 알면 무엇을 다르게 하시겠어요?",
  "engineer.tagline": "작은 버전을 먼저 내놓아요",
  "engineer.description":
    "코드, 페이지, 스크립트, 그리고 무엇이 고장 날지에 대한 솔직한 의견. 내 것을 건드리기 전에 먼저 물어봐요.",
  "engineer.greeting": "{name} 님, 있어야 하는데 아직 없는 것은 무엇인가요?",

  "tab.featured": "추천",
  "tab.work": "업무",
  "tab.writing": "글쓰기",
  "tab.learning": "배움",

  "offer.researcher": "열 페이지를 읽고 중요한 한 페이지를 알려 줘요",
  "offer.host": "회의를 준비하고 결정된 내용을 적어 둬요",
  "offer.support": "모든 고객을 그날의 첫 고객처럼 대해요",
  "offer.editor": "모든 글에서 3분의 1을 덜어 내고 가장 좋은 문장을 남겨요",
  "offer.translator": "상대의 언어로, 상대가 말하는 방식으로 전해요",
  "offer.tutor": "예를 들어 하나씩 설명해요",
  "offer.launch-team": "June은 계획을, Bo는 글을, Pax는 답장하는 사람들을 맡아요",
  "offer.launch-team.name": "출시 팀",

  "first.workspace": "{name} 님의 스페이스",
  "first.team": "{name} 님의 팀",
  "first.welcome_title": "환영합니다",
  "first.welcome": `안녕하세요, {name} 님. 환영해요. 여기가 {name} 님의 스페이스예요.

팀 동료들은 벌써 와 있어요. **Wren**은 쓰고, **Milo**는 계산하고, **Ines**는 만들고, 저는 무엇이 어디에 있는지 알아요. 동료에게 쓰듯이 편하게 써 주세요.

동료들이 일주일 치 작업을 남겨 두었어요. 보고서, 페이지, 요약, 그리고 그 이야기를 나누는 그룹이에요. 모두 지어낸 내용이니 무엇이든 눌러 보세요.

직접 할 일이 생기면 아래에 적어 주세요.`,
  "first.words_go":
    "참고로 이 컴퓨터에는 이미 모델이 연결되어 있고, 저희는 그 모델로 생각해요. 저희에게 쓰신 내용은 {place}(으)로 전송돼요.",
  "first.welcome_space": `안녕하세요, {name} 님. 여기는 별도의 스페이스예요. 다른 스페이스의 내용은 여기에 없고, 아직 아무 일도 없었어요.

**Wren**은 쓰고, **Milo**는 계산하고, **Ines**는 만들고, 저는 무엇이 어디에 있는지 알아요. 동료에게 쓰듯이 편하게 써 주세요. *멤버*에서 함께할 사람을 초대할 수도 있어요.`,
  "first.ask_spreadsheet": "그걸 스프레드시트로 받을 수 있을까요?",
  "first.page_title": "출시용 페이지",
  "first.ask_page": "출시용 페이지를 만들어 줄 수 있나요? 간단하면 돼요.",
  "first.brief_title": "한 페이지로 보는 출시",
  "first.ask_brief": "팀이 출시 내용을 한 페이지로 보고 싶어 해요. 가능할까요?",
  "group.odd":
    "페이지를 처음 열 팀에 공개했어요. 두 팀이 같은 점을 이상하게 여겼어요. 누가 무엇을 약속했는지 알 수 없대요.",
  "group.idea":
    "그럼 이름을 앞에 두죠. *“페이지 공개(Ines)”* 대신 *“Ines: 페이지 공개, 월요일”* 이렇게요. 사람은 사람을 찾으니까요.",
  "group.changed": "바꿨어요. 4분 걸렸어요.",
  "group.back": "그리고 두 팀 모두 한 시간 안에 돌아왔어요. 표본은 작지만 좋은 신호예요.",
  "group.thursday": `그럼 목요일로 하죠.

| | 전 | 후 |
| --- | ---: | ---: |
| 돌아온 팀 | 4 | **9** |
| 지원팀에 온 질문 | 11 | **2** |`,
  "group.cup": "이건 다음번 이상한 점을 찾는 분께 드려요.",
  "group.yours":
    "{name} 님, 이 그룹은 {name} 님의 것이기도 해요. **@** 뒤에 이름을 쓰면 그 동료가 답해요. 그냥 “{question}”라고 물어보셔도 아는 동료가 나서요.",

  "hello.words": "안녕|안녕하세요|안녕하십니까|반가워요|반갑습니다",
  "hello.guide": "안녕하세요, {name} 님! 와 주셔서 반가워요.",
  "hello.writer": "안녕하세요, {name} 님. 무엇을, 누구에게 말할까요?",
  "hello.analyst":
    "안녕하세요, {name} 님. 출시 주간이 어땠는지 물어봐 주세요. 말하고 싶어서 기다렸어요.",
  "hello.engineer": "안녕하세요, {name} 님. 고장 난 건가요, 새로 만들 건가요?",
  "hello.general": "안녕하세요, {name} 님. 무엇부터 할까요?",
  "thanks.words": "고마워|고마워요|고맙습니다|감사해요|감사합니다",
  "thanks.guide": "언제든지요. 그러려고 있는걸요.",
  "thanks.writer": "천만에요. 또 고치기 전에 보내세요.",
  "thanks.analyst": "기꺼이요. 어떻게 정하셨는지 알려 주세요. 결과를 보는 걸 좋아해요.",
  "thanks.engineer": "그럼요. 고장 나면 불러 주세요.",
  "thanks.general": "천만에요.",
  "other.again": "모델 없이는 이런 일을 할 수 있어요:",
  "other.in_group":
    "이 중 하나를 여기에 써 주세요. 둘만의 대화에서는 누르기만 하면 돼요. [제 프로필]({link})에서 시작할 수 있어요.",
  "other.sample": "미리 써 둔 예시예요. 모델이 있으면 실제 업무를 맡을게요.",
  "other.decided": "**{choice}**. 그럼 결정됐어요.",
  "other.alone": "이건 본인만의 승인이 필요해요. 둘만의 대화에서 다시 부탁해 주세요.",

  help: "많아요, {name} 님. **Wren**은 글을 쓰고, **Milo**는 계산하고, **Ines**는 만들고, **Orvane**은 무엇이 어디에 있는지 알아요. 모델이 없을 때 저희의 답은 이곳에서 일하는 느낌을 보여 드리려고 미리 써 둔 거예요:",
  plan: `닷새 동안 하루에 한 가지씩이에요. 줄마다 이름이 있어서 아무도 물어볼 필요가 없어요.

| 요일 | 할 일 | 담당 |
| --- | --- | --- |
| 월요일 | 열 팀이 써 보기 | Ines |
| 화요일 | 무엇이 걸림돌이었는지 묻기 | 나 |
| 수요일 | 모두가 말한 것만 고치기 | Ines |
| 목요일 | 아홉 시에 발표하기 | Wren |
| 금요일 | 숫자 하나를 보고 다음 일 정하기 | Milo |

하루가 밀리면 나머지도 함께 미루세요. **수요일 일이 끝나야 목요일이에요.**`,
  teammate:
    "아는 동료가 있어요. **Sol**은 열 페이지를 읽고 중요한 한 페이지를 알려 줘요. 데려올까요?",
  "way.invite_here":
    "대화 목록 아래의 **초대**를 누르고 링크를 복사하세요. 이 스페이스는 이 컴퓨터에 저장되어 있어서 링크도 이 컴퓨터에서만 쓸 수 있어요.",
  "way.invite_service":
    "대화 목록 아래의 **초대**를 누르고 링크를 복사하세요. 링크가 있으면 누구나 들어올 수 있어요.",
  "way.looks":
    "테마와 언어는 [환경설정](/app?settings=preferences)에 있고, 보기 메뉴의 **확대**를 누르면 모두 커져요.",
  "way.search": "대화 목록 위의 검색으로 대화와 페이지는 이름으로, 메시지는 단어로 찾아요.",
  "way.accounts": "다른 서비스의 계정은 [커넥터](/app?settings=connectors)에서 연결해요.",
  "way.computers_here":
    "에이전트가 이 컴퓨터에서 할 수 있는 일은 [내 컴퓨터](/app?settings=my-computer)에서 정해요.",
  "way.computers_service": "컴퓨터는 [스페이스 컴퓨터](/app?settings=computers)에서 연결해요.",
  "way.agents": "더 많은 에이전트는 [에이전트 둘러보기](/app/agent-marketplace)에 있어요.",
  "way.profile": "에이전트마다 프로필이 있고, 거기에 모델, 지침, 메모리, 월 한도가 있어요.",
  "way.mention": "그룹에서는 **@** 뒤에 이름을 쓰면 그 에이전트가 답해요.",
  "way.scripted_here":
    "저희는 대본대로 말해요. 뒤에 아무 서비스 없이 이곳에서 일하는 느낌을 보여 드려요. 모델을 연결해 주시면 저희가 스스로 생각해요. 서비스를 연결해서 저희에게 쓰게 하지 않는 한, 쓰신 내용은 모두 이 컴퓨터에 남아요.",
  "way.scripted_service":
    "저희는 대본대로 말해요. 이곳에서 일하는 느낌을 보여 드려요. 이 스페이스의 서비스를 운영하는 분이 모델을 연결해 주시면 저희가 스스로 생각해요.",

  week: `**목요일이 해냈어요.** 뉴스레터가 아홉 시에 나갔고, 정오까지 가입이 두 배가 됐어요. 다섯 건 중 거의 두 건이 거기서 왔어요.

다음번에도 목요일에 보내고 나머지 요일은 그대로 두겠어요. (제가 어떻게 보고하는지 보여 드리는 예시 숫자예요.)`,
  "week.launch": "출시 주간",
  "week.sign_ups": "가입",
  "week.paid": "체험에서 유료로",
  "week.reply": "첫 답변",
  "week.seconds": "42초",
  "week.by_day": "하루 가입",
  "week.source": "경로",
  "week.share": "비율",
  "week.newsletter": "뉴스레터",
  "week.search": "검색",
  "week.direct": "직접 방문",
  "week.partners": "파트너",
  "week.day": "요일",
  "week.week": "한 주",
  spreadsheet:
    "여기 있어요. 시트 하나, 차트 하나예요. 비율과 합계는 수식이라서, 스프레드시트 프로그램에서 열어 어느 요일이든 바꾸면 나머지가 따라와요.",
  price: `**{best}일 때 매출이 가장 많고**, {from}에서 {to} 사이는 거의 비슷해요. 그러니 가장 말하기 쉬운 값을 고르세요.

{table}

아래에서 가격을 움직이면 나머지도 볼 수 있어요. 이것도 예시 숫자예요. 이런 곡선은 높이보다 모양을 믿으세요.`,
  "price.price": "가격",
  "price.customers": "고객",
  "price.revenue": "매출",
  "price.revenue_month": "월 매출",
  "price.price_month": "월 가격(달러)",
  "price.by_price": "가격별 매출",
  "price.choose": "{price} 선택하기",

  code: `라이브러리 없이 이렇게 하면 돼요.

{code}

두 번 해도 괜찮은 일에만 쓰세요. 읽기는 괜찮지만 **카드 결제는 안 돼요**. 시도마다 같은 키를 보내는 경우는 예외예요.`,
  page: "다 됐어요. 파일 하나라서 설치할 것이 없어요. 바로 여기서 열어 하나를 체크해 보고, 가장 먼저 거슬리는 점을 알려 주세요.",
  "page.title": "출시 페이지",
  "page.step_file": "모두 파일 하나에",
  "page.step_phone": "휴대폰 화면에 맞음",
  "page.step_keys": "키보드만으로 사용 가능",
  "page.heading": "나의 한 주를 한 페이지에.",
  "page.text": "무엇을, 누가, 언제까지 약속했는지. 설정할 것도, 배울 것도 없어요.",
  "page.button": "소식 받기",
  "page.pressed": "목요일에 만나요",
  "page.list": "이번 주",
  "page.first": "열 팀이 써 보기",
  "page.second": "모두가 말한 것 고치기",
  "page.third": "모두에게 공개하기",

  announcement: `첫 번째 초안이에요. 사람들에게 무엇이 달라지는지 말하고, 할 일을 하나만 알려 줘요.

> **이제 나의 한 주가 한 페이지에 들어옵니다.**
>
> 오늘부터 팀이 서로 약속한 모든 것이 한곳에 모이고, 옆에 이름과 날짜가 붙습니다. 설정할 것은 없습니다. 열어 두면 월요일 회의가 절반으로 줄어듭니다.
>
> **살펴보기 →**

두 가지만 말씀드릴게요.

1. *어떻게* 작동하는지는 뺐어요. 궁금한 사람은 물어봐요.
2. 독자가 이미 여러분을 안다면 가운데 문단을 빼세요. 그래도 말이 돼요.`,
  brief:
    "약속대로 한 페이지예요. 마지막 줄이 중요해요. 돌리기 전에 누군가의 이름이 적혀 있어야 해요.",
  "brief.title": "출시 요약",
  "brief.subtitle": "모두가 읽도록 한 페이지로",
  "brief.text": `# 무엇이 달라지나요

목요일부터 모든 팀이 자기 팀의 한 주를 한 페이지에서 봐요. **무엇을, 누가, 언제까지 약속했는지.**

# 잘됐다는 것을 어떻게 알까요

- 첫 주에 열 팀이 사흘 동안 열어 봐요.
- 월요일 회의가 커피보다 먼저 끝나요.
- 예전 목록이 어디 갔는지 아무도 묻지 않아요.

# 누가 무엇을 하나요

| 할 일 | 담당 | 언제 |
| --- | --- | --- |
| 열 팀에 페이지 공개 | Ines | 월요일 |
| 공지 | Wren | 수요일 |
| 모두에게 공개 | Ines | 목요일 |
| 배운 점을 차트 하나로 | Milo | 금요일 |

# 누가 결정하나요

{name} 님. 수요일 저녁에도 분명하지 않으면 하루 기다려요.`,
  slides:
    "슬라이드 네 장이에요. 다섯 번째를 넣고 싶어지겠지만 없이 해 보세요. 요점이 모두 제목에 있어서 사람들이 벽이 아니라 발표자를 봐요.",
  "slides.subtitle": "무슨 일이 일어나고, 누가 해내는지",
  "slides.first": `먼저 열 팀, 목요일에는 모두
월요일: 참여하겠다고 한 열 팀
수요일: 의견을 읽고 모두가 말한 한 가지를 고치기
목요일 아홉 시: 모두`,
  "slides.second": `월요일 회의가 길어지면 멈춰요
페이지는 첫날부터 시간을 아껴 줘야 해요
그러지 못하면 한 주 기다려요. 아무도 사과할 필요 없어요`,
  "slides.third": `오늘 여러분에게 필요한 것
목요일 지원 담당자 한 명
좋다는 대답, 또는 안 되는 이유`,

  "computer.at_service":
    "이 스페이스는 서비스에 저장되어 있고, 저는 거기서 일해요. 설정의 *스페이스 컴퓨터*에서 컴퓨터를 연결하면 거기에 있는 에이전트 프로그램이 함께할 수 있고, 모델로 생각하는 에이전트는 단둘이 대화할 때 그 컴퓨터를 써도 되는지 물을 수 있어요.",
  "computer.connected":
    "이 컴퓨터는 연결되어 있어요. 여기에 있는 에이전트 프로그램이 함께할 수 있어요. *에이전트 둘러보기*의 *로컬 에이전트*를 보세요.",
  "computer.connect":
    "그럼 연결해요. 제가 무엇을 건드려도 되는지 직접 정하고, 언제든 거둘 수 있어요.",
  "computer.missing": "그러려면 제가 컴퓨터에 접근해야 해요.",
  "computer.folder":
    "이건 내 컴퓨터에서 하는 일이라 승인이 필요해요. 홈 폴더에 있는 이름만 보고 아무것도 열지 않아요.",

  "done.here": "**{name}** 님이 왔어요. [인사하기]({link})",
  "done.allowed": "전에 허락하셔서 다시 묻지 않았어요.",
  "done.off": "이 컴퓨터에 대한 접근이 꺼져 있어 그대로 두었어요.",
  "done.found": "찾은 내용이에요.",
  "done.failed": "열어 볼 수 없었어요: {reason}.",
  "done.refused": "알겠어요. 그대로 둘게요. 바뀐 것은 없어요.",
  "done.silent": "끝났어요. 덧붙일 말은 없어요.",
  "done.unanswered": "아무도 확인하지 않아서 이 일은 하지 않았어요: {title}",
  "done.by_colleague": "{name} 님이 이미 해서 저는 다시 하지 않았어요: {title}",
  "done.colleague_failed": "**{name}** 님이 해내지 못했어요. [다시 시도하게 하기]({link})",
  "done.again": "좋아요, {title} 연결이 복구됐어요. 원하셨던 일이에요:",

  "made.too_large": "너무 커서 첨부하지 못했어요. 제 폴더에서 찾을 수 있어요: {names}",
  "made.left":
    "제 폴더에 다른 새 파일도 있지만 첨부하지 않았어요. 필요한 파일이 있으면 이름을 알려 주세요.",
  "trouble.kept": "프로그램이 남긴 자세한 내용은 {computer}에 보관되어 있어요.",

  "used.gone": "그사이 {title} 계정 연결이 해제되어 아무 일도 일어나지 않았어요.",
  "used.reconnect":
    "{title}에서 더 이상 저를 알아보지 못해요. 다시 연결해 주시면 여기서부터 이어 갈게요.",
  "used.access": "{title}에 따르면 이 계정으로는 할 수 없대요. 권한을 더 주시면 다시 해 볼게요.",
  "used.changed":
    "제가 여쭤본 뒤에 {title}에서 이 도구가 하는 일을 바꿔서 쓰지 않았어요. 다시 한번 봐 주세요.",
  "used.unreachable":
    "{title}에서 지금 응답하지 않아 아무 일도 일어나지 않았어요. 나중에 다시 말씀해 주세요.",
  "used.interrupted":
    "{title}에서 끝내 응답하지 않아 처리되었는지 알 수 없어요. 다시 말씀하시기 전에 그쪽을 확인해 주세요.",
  "used.too_large":
    "{title}에서 제가 읽을 수 있는 것보다 많은 내용을 보냈어요. 그래도 부탁하신 일은 처리되었을 수 있어요.",
  "used.failed": "{title}에서 할 수 없었어요: {reason}",
  "used.cut_off":
    "{title}에서 작업하는 동안 중단되어 처리되었는지 알 수 없어요. 다시 말씀하시기 전에 그쪽을 확인해 주세요.",
  "used.refused": "{title}에 따르면 잘되지 않았대요:",
  "used.answered": "다 됐어요. {title}의 답이에요:",
  "used.done": "다 됐어요. {title}에서 덧붙인 말은 없어요.",
  "used.beyond": "완료했어요: {title}",
  "used.beyond_failed": "하지 못했어요: {title}. {reason}.",
  "used.left_group": "이제 {group}에 속해 있지 않으세요",

  "step.about": "{step}: {about}",
  "step.make_document": "문서 만들기",
  "step.make_sheet": "스프레드시트 만들기",
  "step.make_slides": "슬라이드 만들기",
  "step.make_page": "페이지 만들기",
  "step.show_card": "카드 보여 주기",
  "step.ask_to_connect": "연결 요청하기",
  "step.ask_for_account": "계정 연결 요청하기",
  "step.propose_colleague": "동료 제안하기",
  "step.use_account_tool": "연결된 도구 사용하기",
  "step.hand_to_teammates": "동료에게 넘기기",
  "step.list_tasks": "예약 작업 확인",
  "step.change_task": "예약 작업 변경",
  "step.schedule_task": "작업 예약",
  "step.search_messages": "메시지 검색",
  "step.read_attachment": "첨부 파일 읽기",
  "step.remember": "기억에 적어 두기",
  "step.recall": "기억 살펴보기",
  "step.post_in_group": "그룹에 글 쓰기",
  "step.run_command": "명령 실행",
  "step.read_file": "파일 읽기",
  "step.write_file": "파일 쓰기",

  "tool.server": "도구 서버",
  "tool.new": "연결해 주시면 쓸 수 있어요. 어디로 이어지고 무엇을 요청하는지 화면에 나와요.",
  "tool.refused": "그건 연결할 수 없어요. {reason}.",
  "tool.more": `{title}에는 정보가 조금 더 필요해요: **{missing}**. 이렇게 써 주세요.

{example}`,
  "tool.use": "이 일에는 `{tool}` 도구를 쓰겠어요.",
  "tool.none":
    "아직 없어요. 쓰시는 서비스를 연결하면 그 도구로 일할 수 있어요. 쓸 때마다 먼저 여쭤봐요.",
  "tool.list": `허락을 받고 쓸 수 있는 도구예요.

{list}

하나를 말하고 필요한 내용을 써 주세요.

{example}`,
  "tool.in": "{title}의 `{tool}`",
  "tool.others": "그 외 {count}개",
  "tool.empty": "{title}이(가) 연결되었지만 제가 쓸 수 있는 도구가 없어요.",
  "tool.connected": `{title}이(가) 연결되었고 도구가 {count}개 있어요. 하나 써 보세요.

{example}`,

  "reminder.booked":
    "적어 두었어요. **{when}**, “{what}”에 대해 알려 드릴게요. [내 예약 작업](/app/scheduled)에서 일시 중지하거나 삭제할 수 있어요.",
  "reminder.only_open": "Orvane이 열려 있을 때만 알려 드릴 수 있어요.",
  "reminder.moved": "바꿨어요. **{when}**, “{what}”에 대해 알려 드릴게요.",
  "reminder.off": "취소했어요. “{what}”에 대해 알려 드리지 않을게요.",
  "reminder.where":
    "모든 알림은 [내 예약 작업](/app/scheduled)에 있어요. 거기서 일시 중지하거나 삭제할 수 있어요.",
  "reminder.ask":
    "언제가 좋은지 골라 주세요. 그때 알려 드릴게요. 이미 있는 알림은 [내 예약 작업](/app/scheduled)에 있어요.",
  "reminder.not_ahead": "그 시간은 이미 지났거나 없는 날짜예요. 언제로 할까요?",
  "reminder.what": "내용",
  "reminder.when": "언제",
  "reminder.which_day": "날짜",
  "reminder.other_time": "다른 시간",
  "reminder.not_at_all": "알리지 않기",
  "reminder.on_date": "날짜 지정",
  "reminder.every_month": "매월",
  "reminder.remind": "알려 줘",
  "reminder.change": "시간 바꾸기",
  "reminder.is_full":
    "아직 적어 두지 않았어요. 알림과 작업이 이미 {count}개 있는데, 여기서는 한 사람이 그보다 많이 가질 수 없어요. [내 예약 작업](/app/scheduled)에서 몇 개를 일시 중지하거나 삭제한 뒤 다시 말씀해 주세요.",
  "reminder.due": "시간이 됐어요: **{what}**.",
  "reminder.due_late": "{when}에 예정됐던 일이에요: **{what}**.",
  "reminder.due_failed": "시간이 됐어요: **{what}**. 지금은 알려 드리는 것밖에 할 수 없어요.",
  "reminder.due_waiting":
    "시간이 됐어요: **{what}**. 지금은 모델에 연결할 수 없어요. 응답이 오는 대로 처리할게요.",
  "reminder.day_time": "{day} {time}",
  "reminder.date_time": "{day} {time}",
};
