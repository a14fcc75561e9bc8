// What teammates say and show without a model. The other languages have the same texts, each as
// somebody who grew up with it would put them.

export const english = {
  "ask.help": "What can you all do?",
  "ask.plan": "Plan our launch week",
  "ask.reminder": "Remind me every Monday at 9:00 to send the update",
  "ask.announcement": "Write the announcement for our launch",
  "ask.brief": "Put it on one page for the team",
  "ask.slides": "Make slides for Monday's meeting",
  "ask.week": "How did launch week go?",
  "ask.spreadsheet": "Put the numbers in a spreadsheet",
  "ask.price": "What if we changed the price?",
  "ask.page": "Build a page for the launch",
  "ask.code": "Write a retry helper in TypeScript",
  "ask.folder": "What's in my home folder?",
  "ask.tools": "Which tools do you have?",
  "ask.computer": "Connect my computer",
  "ask.teammate": "I need a new teammate",
  "ask.ways": "Where do I find things here?",
  "ask.model": "How do I connect a model?",

  "guide.tagline": "Knows where everything is",
  "guide.description":
    "Your way in. Ask what this place can do, or who is the right one to ask. Keeps an eye on plans and reminders.",
  "guide.greeting": "Hi {name}. What are you trying to get done?",
  "writer.tagline": "Says it in half the words",
  "writer.description":
    "Announcements, briefs, slides, awkward e-mails. Bring a rough draft; leave with something people finish reading.",
  "writer.greeting": "Paste what you have, {name}. Rough is fine.",
  "analyst.tagline": "Finds the number that settles it",
  "analyst.description":
    "Turns a question into a number, and a number into a decision. Makes spreadsheets that keep working after he is gone.",
  "analyst.greeting": "What would you do differently if you knew the number, {name}?",
  "engineer.tagline": "Ships the small version first",
  "engineer.description":
    "Code, pages, scripts, and an honest opinion on what will break. Asks before she touches anything of yours.",
  "engineer.greeting": "What should exist that doesn't, {name}?",

  "tab.featured": "Featured",
  "tab.work": "Work",
  "tab.writing": "Writing",
  "tab.learning": "Learning",

  "offer.researcher": "Reads ten pages and tells you the one that matters",
  "offer.host": "Prepares meetings, and writes down what was decided",
  "offer.support": "Answers customers as if each were the first today",
  "offer.editor": "Cuts a third of every text and keeps the best line",
  "offer.translator": "Says it in their language, the way they would",
  "offer.tutor": "Explains with examples, one at a time",
  "offer.launch-team": "June keeps the plan, Bo the words, Pax the people who write back",
  "offer.launch-team.name": "Launch crew",

  "first.workspace": "{name}'s workspace",
  "first.team": "{name}'s team",
  "first.welcome_title": "Welcome",
  "first.welcome": `Hello {name}, and welcome. This is your workspace.

Your teammates are already in. **Wren** writes, **Milo** counts, **Ines** builds, and I know where everything is. Write to any of us the way you'd write to a colleague.

They've left you a week of their work to look into: a report, a page, a brief, and a group where they talk it over. It's all made up, so press everything.

When you're ready for something of your own, write it below.`,
  "first.words_go":
    "By the way: a model was lent on this computer already, and we think with it. What you write to us goes to {place}.",
  "first.welcome_space": `Hello {name}. This is a space of its own: nothing from your other spaces is in here, and nothing has happened yet.

**Wren** writes, **Milo** counts, **Ines** builds, and I know where everything is. Write to any of us the way you'd write to a colleague, or invite people of your own under *Members*.`,
  "first.ask_spreadsheet": "Can I have that as a spreadsheet?",
  "first.page_title": "A page for the launch",
  "first.ask_page": "Can you build a page for the launch? Nothing fancy.",
  "first.brief_title": "The launch on one page",
  "first.ask_brief": "The team needs the launch on one page. Can you?",
  "group.odd":
    "The page is up for the first ten teams. Two of them found the same thing odd: they can't tell who promised what.",
  "group.idea":
    "Then the name goes first. *“Ines: page live, Monday”* instead of *“Page live (Ines)”*. People look for people.",
  "group.changed": "Changed. Took four minutes.",
  "group.back": "And both teams came back within the hour. Small sample, good sign.",
  "group.thursday": `Thursday's the day, then.

| | Before | After |
| --- | ---: | ---: |
| Teams that came back | 4 | **9** |
| Questions to support | 11 | **2** |`,
  "group.cup": "And this is for whoever finds the next odd thing.",
  "group.yours":
    "{name}, this group is yours too. Write **@** and a name, and that one answers. Or just ask: “{question}” Whoever knows will speak up.",

  "hello.words": "hello|hi|hey|hi there|hello there|good morning|good afternoon|good evening",
  "hello.guide": "Hello {name}! Good to have you here.",
  "hello.writer": "Hello {name}. What are we saying, and to whom?",
  "hello.analyst": "Hi {name}. Ask me how launch week went. I've been wanting to tell somebody.",
  "hello.engineer": "Hey {name}. Something broken, or something new?",
  "hello.general": "Hello {name}. What shall we do first?",
  "thanks.words": "thanks|thank you|thanks a lot|many thanks|great|perfect",
  "thanks.guide": "Any time. That's what I'm here for.",
  "thanks.writer": "You're welcome. Send it before you change it again.",
  "thanks.analyst": "Gladly. Let me know what you decide; I like to see how they turn out.",
  "thanks.engineer": "Sure. Shout if it breaks.",
  "thanks.general": "You're welcome.",
  "other.again": "Without a model, I can do this:",
  "other.in_group":
    "Write one of these here, or press them in a conversation with me alone. It begins in [my profile]({link}).",
  "other.sample": "This is a sample, written beforehand. With a model, I work on what is yours.",
  "other.decided": "**{choice}.** Decided, then.",
  "other.alone": "That needs a yes from you alone. Ask me again in a conversation of our own.",

  help: "Plenty, {name}. **Wren** writes, **Milo** counts, **Ines** builds, and **Orvane** knows where everything is. Without a model, our answers are written beforehand, to show you how working here feels:",
  plan: `Five days, one thing a day. Every line has a name on it, so nobody has to ask.

| Day | What | Who |
| --- | --- | --- |
| Monday | Ten teams try it | Ines |
| Tuesday | Ask them what got in the way | You |
| Wednesday | Fix only what they all mention | Ines |
| Thursday | Announce it, at nine | Wren |
| Friday | Look at one number, and decide what's next | Milo |

If a day slips, move the rest with it. **Thursday is only Thursday if Wednesday happened.**`,
  teammate:
    "I know somebody. **Sol** reads ten pages and tells you the one that matters. Shall I bring her in?",
  "way.invite_here":
    "Press **Invite** below the list of chats and copy the link. This workspace is kept on this computer, so the link works on this computer only.",
  "way.invite_service":
    "Press **Invite** below the list of chats and copy the link. Whoever has it can join.",
  "way.looks":
    "Theme and language are under [Preferences](/app?settings=preferences), and **Zoom In** in the View menu makes everything larger.",
  "way.search":
    "The search above the list of chats finds chats and pages by name, and messages by their words.",
  "way.accounts":
    "Accounts of other services are connected under [Connectors](/app?settings=connectors).",
  "way.computers_here":
    "What agents may do on this computer is set under [My computer](/app?settings=my-computer).",
  "way.computers_service":
    "Computers are connected under [Space computers](/app?settings=computers).",
  "way.agents": "More agents are under [Explore agents](/app/agent-marketplace).",
  "way.profile":
    "Each agent has a profile, with its model, its instructions, its memory and its monthly limit.",
  "way.mention": "In a group, write **@** and a name, and that one answers.",
  "way.scripted_here":
    "We are scripted: we show you how working here feels, without any service behind it. Lend us a model, and we think for ourselves. All you write stays on this computer, unless you connect a service and have us use it.",
  "way.scripted_service":
    "We are scripted: we show you how working here feels. Whoever runs this workspace's service can lend us a model, and we think for ourselves.",

  week: `**Thursday did it.** The newsletter went out at nine, and sign-ups doubled by noon. Almost two in five came from it.

I'd send the next one on a Thursday too, and leave the rest of the week alone. (These are sample numbers, so that you can see how I report.)`,
  "week.launch": "Launch week",
  "week.sign_ups": "Sign-ups",
  "week.paid": "Trial to paid",
  "week.reply": "First reply",
  "week.seconds": "42 s",
  "week.by_day": "Sign-ups a day",
  "week.source": "Source",
  "week.share": "Share",
  "week.newsletter": "Newsletter",
  "week.search": "Search",
  "week.direct": "Direct",
  "week.partners": "Partners",
  "week.day": "Day",
  "week.week": "Week",
  spreadsheet:
    "Here you are: one sheet, one chart. The shares and the total are formulas: open it in your spreadsheet program, change any day, and the rest follows.",
  price: `**{best} brings in the most**, and anything between {from} and {to} is about as good. So pick the one that's easiest to say.

{table}

Move the price below to see the rest. These are sample numbers, too: trust the shape of such a curve more than its height.`,
  "price.price": "Price",
  "price.customers": "Customers",
  "price.revenue": "Revenue",
  "price.revenue_month": "Revenue a month",
  "price.price_month": "Price a month, in dollars",
  "price.by_price": "Revenue by price",
  "price.choose": "Go with {price}",

  code: `This does it, without a library:

{code}

Use it only for things that are safe to do twice. Reading is; **charging a card isn't**, unless each attempt carries the same key.`,
  page: "Done. It's one file without anything to install: open it right here, tick something off, and tell me what bothers you first.",
  "page.title": "Launch page",
  "page.step_file": "All in a single file",
  "page.step_phone": "Fits a phone-sized screen",
  "page.step_keys": "Works with the keyboard alone",
  "page.heading": "Your week, on one page.",
  "page.text": "What was promised, by whom, and for when. Nothing to set up, nothing to learn.",
  "page.button": "Keep me posted",
  "page.pressed": "See you on Thursday",
  "page.list": "This week",
  "page.first": "Ten teams try it",
  "page.second": "Fix what they all mention",
  "page.third": "Open it for everybody",

  announcement: `Here's a first version. It says what changes for people, then gives them one thing to do.

> **Your week now fits on one page.**
>
> Starting today, everything your team promised each other is in one place, with a name and a day next to it. Nothing to set up. Open it, and Monday's meeting is half as long.
>
> **Have a look →**

Two notes:

1. I left out *how* it works. People ask when they care.
2. If your readers already know you, cut the middle paragraph. It still stands.`,
  brief:
    "One page, as promised. The last line is the important one: somebody's name has to be on it before you send it around.",
  "brief.title": "Launch brief",
  "brief.subtitle": "One page, so that everybody reads it",
  "brief.text": `# What changes

From Thursday, every team sees its week on one page: **what was promised, by whom, and for when.**

# How we'll know it worked

- Ten teams open it on three days of the first week.
- Monday's meeting ends before the coffee does.
- Nobody asks where the old list went.

# Who does what

| What | Who | When |
| --- | --- | --- |
| Page is live for ten teams | Ines | Monday |
| Announcement | Wren | Wednesday |
| Everybody gets it | Ines | Thursday |
| What we learned, in one chart | Milo | Friday |

# Who decides

{name}. If it's unclear on Wednesday evening, we wait a day.`,
  slides:
    "Four slides. You'll want to add a fifth; try it without. Each one says its point in the title, so people can look at you instead of the wall.",
  "slides.subtitle": "What happens, and who makes it happen",
  "slides.first": `Ten teams first, everybody on Thursday
Monday: ten teams that said yes
Wednesday: we read what they wrote, and fix the one thing they all mention
Thursday, nine o'clock: everybody`,
  "slides.second": `We stop if Monday's meeting gets longer
The page has to save time from the first day
If it doesn't, we wait a week, and nobody has to apologise`,
  "slides.third": `What we need from you today
One name for support on Thursday
A yes, or the reason for a no`,

  "computer.at_service":
    "This workspace is kept by a service, and I work there. Connect your computer under *Settings*, at *Space computers*: agent programs that you have on it can join us, and teammates that think with a model can ask to use it when you talk with them alone.",
  "computer.connected":
    "This computer is connected. Agent programs that you have on it can join us: look under *Explore agents*, at *Local agents*.",
  "computer.connect":
    "Then let's connect it. You decide what I may touch, and can take it back any time.",
  "computer.missing": "I'd have to reach your computer for that.",
  "computer.folder":
    "That happens on your computer, so I need your yes. I look at the names in your home folder, and open nothing.",

  "done.here": "**{name}** is here. [Say hello]({link})",
  "done.allowed": "You allowed this before, so I didn't ask again.",
  "done.off": "Access to this computer is off, so I left it.",
  "done.found": "Here's what I found.",
  "done.failed": "I couldn't look into it: {reason}.",
  "done.refused": "All right, I'll leave it. Nothing has changed.",
  "done.silent": "I've finished, and have nothing to add.",
  "done.unanswered": "Nobody confirmed it, so I haven't done this: {title}",
  "done.by_colleague": "{name} has done this already, so I haven't done it again: {title}",
  "done.colleague_failed": "**{name}** couldn't do it. [Have it tried again]({link})",
  "done.again": "Good, {title} is connected again. This is what you wanted:",

  "made.too_large": "This is too large to attach. You'll find it in my folder: {names}",
  "made.left":
    "There are other new files in my folder, which I haven't attached. Tell me the name of the one you want.",
  "trouble.kept": "What its program said about that is kept on {computer}.",

  "used.gone": "Your {title} account was disconnected meanwhile, so nothing happened.",
  "used.reconnect": "{title} doesn't know me any more. Connect it again, and I'll go on from here.",
  "used.access":
    "{title} says that this account may not do that. You can give it more access, and I'll try again.",
  "used.changed":
    "{title} has changed what this tool does since I asked you, so I didn't use it. Please look again.",
  "used.unreachable": "{title} doesn't answer right now, so nothing happened. Ask me again later.",
  "used.interrupted":
    "{title} never answered, so I can't tell whether it was done. Have a look there before you ask me again.",
  "used.too_large":
    "{title} sent more than I can read. It may have done what you asked for all the same.",
  "used.failed": "{title} couldn't do that: {reason}",
  "used.cut_off":
    "I was cut off while {title} was at work, so I can't tell whether it was done. Have a look there before you ask me again.",
  "used.refused": "{title} says that it didn't work:",
  "used.answered": "Done. This is what {title} answered:",
  "used.done": "Done. {title} had nothing to add.",
  "used.beyond": "Done: {title}.",
  "used.beyond_failed": "Not done: {title}. {reason}.",
  "used.left_group": "You aren't in {group} any more",

  "step.about": "{step}: {about}",
  "step.make_document": "Make document",
  "step.make_sheet": "Make sheet",
  "step.make_slides": "Make slides",
  "step.make_page": "Make page",
  "step.show_card": "Show card",
  "step.ask_to_connect": "Ask to connect",
  "step.ask_for_account": "Ask for an account",
  "step.propose_colleague": "Propose a colleague",
  "step.use_account_tool": "Use a connected tool",
  "step.hand_to_teammates": "Hand to teammates",
  "step.list_tasks": "Look up scheduled tasks",
  "step.change_task": "Change scheduled task",
  "step.schedule_task": "Schedule task",
  "step.search_messages": "Search messages",
  "step.read_attachment": "Read attachment",
  "step.remember": "Remember",
  "step.recall": "Recall",
  "step.post_in_group": "Post in group",
  "step.run_command": "Run command",
  "step.read_file": "Read file",
  "step.write_file": "Write file",

  "tool.server": "tool server",
  "tool.new":
    "I can use that once you connect it. You'll see where it leads, and what it asks for.",
  "tool.refused": "I can't connect that. {reason}.",
  "tool.more": `{title} needs a little more for that: **{missing}**. Write it like this:

{example}`,
  "tool.use": "I'd use `{tool}` for that.",
  "tool.none":
    "None yet. Connect a service that you use, and I can work with its tools. I ask you before each one.",
  "tool.list": `These are the tools that I may ask you for:

{list}

Name one, and say what it needs:

{example}`,
  "tool.in": "`{tool}` in {title}",
  "tool.others": "and {count} more",
  "tool.empty": "{title} is connected, but it offers no tools that I could use.",
  "tool.connected": `{title} is connected, with {count, plural, one {one tool} other {# tools}}. Try one:

{example}`,

  "reminder.booked":
    "It's in the book. **{when}**, I'll write to you about “{what}”. You can pause or delete it under [Your scheduled jobs](/app/scheduled).",
  "reminder.only_open": "I only wake up while Orvane is open.",
  "reminder.moved": "Moved. **{when}**, I'll write to you about “{what}”.",
  "reminder.off": "It's off. I won't remind you of “{what}”.",
  "reminder.where":
    "All your reminders are under [Your scheduled jobs](/app/scheduled). You can pause or delete them there.",
  "reminder.ask":
    "Choose when, and I'll write to you. The reminders that you have already are under [Your scheduled jobs](/app/scheduled).",
  "reminder.not_ahead": "That time has passed already, or never comes. Which one shall it be?",
  "reminder.what": "What",
  "reminder.when": "When",
  "reminder.which_day": "Day",
  "reminder.other_time": "Another time",
  "reminder.not_at_all": "Not at all",
  "reminder.on_date": "On a date",
  "reminder.every_month": "Every month",
  "reminder.remind": "Remind me",
  "reminder.change": "Change the time",
  "reminder.is_full":
    "I haven't booked it: you have {count} reminders and jobs already, and one person can't have more here. Pause or delete some under [Your scheduled jobs](/app/scheduled), then ask me again.",
  "reminder.due": "It's time: **{what}**.",
  "reminder.due_late": "This was due {when}: **{what}**.",
  "reminder.due_failed": "It's time: **{what}**. I can't do more about it right now.",
  "reminder.due_waiting":
    "It's time: **{what}**. My model is out of reach. I'll see to this as soon as it answers.",
  "reminder.day_time": "{day} {time}",
  "reminder.date_time": "on {day} {time}",
} as const;

/**
 * Taken from the English texts, so that object is the one place where a text is added or removed:
 * a new entry there is a new key here at once, and a removed one turns its uses elsewhere into
 * type errors. The keys are flat strings, and the dots in them mean nothing to the type. They
 * can't be turned into nested objects as they stand, because some keys are both a text and the
 * beginning of others: "price" is a sentence of its own beside "price.from"-like names such as
 * "price.revenue", and "offer.launch-team" stands beside "offer.launch-team.name".
 */
export type SpokenKey = keyof typeof english;
/**
 * The shape for a full set of texts in any language. Each key is required, so a set that lacks one
 * doesn't compile. The values are widened to string because "as const" gives each English text its
 * own literal type, which no translation could match. What stands inside a text isn't checked: if
 * "reminder.booked" lost its {when}, or had it renamed, the types would still agree. The same goes
 * for the bars between the words in "hello.words" and the plural form in "tool.connected", which
 * gives "one tool" for 1 and "3 tools" for 3. Readonly holds at compile time and freezes nothing.
 */
export type Spoken = Readonly<Record<SpokenKey, string>>;
