// What teammates say about reminders, in the language in which they were asked.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import { type MessageValues, translate } from "@orvane/protocol/i18n/messages";

const english = {
  booked:
    "It's in the book. **{when}**, I'll write to you about “{what}”. You can pause or delete it under [Your scheduled jobs](/app/scheduled).",
  only_open: "I only wake up while Orvane is open.",
  alone: "I'll write to you alone: I can't remind others, or a group.",
  moved: "Moved. **{when}**, I'll write to you about “{what}”.",
  off: "It's off. I won't remind you of “{what}”.",
  kept: "I didn't get the new time, so it stays as it was. **{when}**: “{what}”. Please tell me the day and the hour.",
  ask_when:
    "I didn't quite get the time, and I'd rather ask than guess. I can do that once, or again and again: every hour, day, week or month. For example: *“{example}”*",
  where:
    "All your reminders are under [Your scheduled jobs](/app/scheduled). You can pause or delete them there.",
  is_full:
    "I haven't booked it: you have {count} reminders and jobs already, and one person can't have more here. Pause or delete some under [Your scheduled jobs](/app/scheduled), then ask me again.",
  ask_each:
    "That sounds like more than one reminder, and I haven't booked any yet. Please write each in a message of its own. For example: *“{example}”*",
  ask_which: "That could mean more than one time. Which one is it?",
  ask_then: "Shall I write to you at that time? If you want it earlier, tell me when.",
  ask_whether: "Shall I do this again and again?",
  ask_what: "And what shall I remind you of? For example: *“{example}”*",
  request: "Remind me {when}: {what}",
  sample: "call Ines",
  due: "It's time: **{what}**. Tell me when it's done, or ask me for a first version.",
  due_late:
    "This was due {when}: **{what}**. Tell me when it's done, or ask me for a first version.",
  due_failed: "It's time: **{what}**. I can't do more about it right now.",
  day_time: "{day} {time}",
  date_time: "on {day} {time}",
} as const;

type ReminderTextKey = keyof typeof english;

const catalogs: Readonly<Record<string, Readonly<Record<ReminderTextKey, string>>>> = {
  en: english,
  es: {
    booked:
      "Anotado. **{when}** te escribiré sobre «{what}». Puedes pausarlo o eliminarlo en [Tus tareas programadas](/app/scheduled).",
    only_open: "Solo me despierto mientras Orvane está abierto.",
    alone: "Te escribiré solo a ti: no puedo avisar a otras personas ni a un grupo.",
    moved: "Cambiado. **{when}** te escribiré sobre «{what}».",
    off: "Cancelado. No te recordaré «{what}».",
    kept: "No he entendido la nueva hora, así que queda como estaba. **{when}**: «{what}». Dime el día y la hora.",
    ask_when:
      "No me ha quedado claro cuándo, y prefiero preguntar a adivinar. Puedo hacerlo una vez, o cada hora, cada día, cada semana o cada mes. Por ejemplo: *«{example}»*",
    where:
      "Todos tus recordatorios están en [Tus tareas programadas](/app/scheduled). Allí puedes pausarlos o eliminarlos.",
    is_full:
      "No lo he anotado: ya tienes {count} recordatorios y tareas, y aquí nadie puede tener más. Pausa o elimina alguno en [Tus tareas programadas](/app/scheduled) y vuelve a pedírmelo.",
    ask_each:
      "Parece más de un recordatorio, y todavía no he anotado ninguno. Escribe cada uno en su propio mensaje. Por ejemplo: *«{example}»*",
    ask_which: "Eso puede ser más de un momento. ¿Cuál es?",
    ask_then: "¿Te escribo a esa hora? Si lo quieres antes, dime cuándo.",
    ask_whether: "¿Quieres que lo haga cada vez?",
    ask_what: "¿Y qué quieres que te recuerde? Por ejemplo: *«{example}»*",
    request: "Recuérdame {when}: {what}",
    sample: "llamar a Inés",
    due: "Es la hora: **{what}**. Dime cuando esté hecho, o pídeme una primera versión.",
    due_late:
      "Esto era para {when}: **{what}**. Dime cuando esté hecho, o pídeme una primera versión.",
    due_failed: "Es la hora: **{what}**. Ahora mismo no puedo hacer más.",
    day_time: "{day} {time}",
    date_time: "el {day} {time}",
  },
  pt: {
    booked:
      "Anotado. **{when}**, escrevo para você sobre “{what}”. Você pode pausar ou excluir em [Suas tarefas agendadas](/app/scheduled).",
    only_open: "Só acordo enquanto o Orvane está aberto.",
    alone: "Vou escrever só para você: não posso lembrar outras pessoas nem um grupo.",
    moved: "Mudei. **{when}**, escrevo para você sobre “{what}”.",
    off: "Cancelado. Não vou lembrar você de “{what}”.",
    kept: "Não entendi o novo horário, então fica como estava. **{when}**: “{what}”. Diga o dia e a hora.",
    ask_when:
      "Não entendi bem quando, e prefiro perguntar a adivinhar. Posso fazer isso uma vez, ou a cada hora, dia, semana ou mês. Por exemplo: *“{example}”*",
    where:
      "Todos os seus lembretes estão em [Suas tarefas agendadas](/app/scheduled). Lá você pode pausar ou excluir.",
    is_full:
      "Não anotei: você já tem {count} lembretes e tarefas, e aqui ninguém pode ter mais. Pause ou exclua alguns em [Suas tarefas agendadas](/app/scheduled) e me peça de novo.",
    ask_each:
      "Parece mais de um lembrete, e ainda não anotei nenhum. Escreva cada um em uma mensagem própria. Por exemplo: *“{example}”*",
    ask_which: "Isso pode ser mais de um momento. Qual deles é?",
    ask_then: "Escrevo para você nesse horário? Se quiser antes, diga quando.",
    ask_whether: "Devo fazer isso todas as vezes?",
    ask_what: "E do que devo lembrar você? Por exemplo: *“{example}”*",
    request: "Lembre-me {when}: {what}",
    sample: "ligar para a Inês",
    due: "Está na hora: **{what}**. Avise quando estiver feito, ou peça uma primeira versão.",
    due_late:
      "Isto era para {when}: **{what}**. Avise quando estiver feito, ou peça uma primeira versão.",
    due_failed: "Está na hora: **{what}**. Agora não consigo fazer mais do que avisar.",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  "zh-CN": {
    booked:
      "记下了。**{when}**，我会写信息提醒你“{what}”。你可以在[你的定时任务](/app/scheduled)里暂停或删除它。",
    only_open: "只有 Orvane 打开时我才会醒着。",
    alone: "到时我只会写给你一个人，不能提醒其他人或群组。",
    moved: "改好了。**{when}**，我会写信息提醒你“{what}”。",
    off: "已取消，不会再提醒你“{what}”。",
    kept: "我没明白新的时间，所以没有改动。**{when}**：“{what}”。请告诉我日期和时间。",
    ask_when:
      "我没完全明白是什么时候，与其猜，不如问你。我可以只提醒一次，也可以每小时、每天、每周或每月提醒。例如：*“{example}”*",
    where: "你的所有提醒都在[你的定时任务](/app/scheduled)里，可以在那里暂停或删除。",
    is_full:
      "我没有记下：你已经有 {count} 个提醒和任务，这里每个人最多只能有这么多。请先在[你的定时任务](/app/scheduled)里暂停或删除一些，再告诉我一次。",
    ask_each:
      "这好像不止一个提醒，我还没有记下任何一个。请把每个提醒分开发给我。例如：*“{example}”*",
    ask_which: "这可能指不止一个时间。是哪一个？",
    ask_then: "到那个时间提醒你吗？想早一点的话，告诉我什么时候。",
    ask_whether: "要我每次都提醒吗？",
    ask_what: "要提醒你什么事？例如：*“{example}”*",
    request: "{when}提醒我：{what}",
    sample: "给李娜打电话",
    due: "时间到了：**{what}**。做完了告诉我，或者让我先写一版。",
    due_late: "这原定于{when}：**{what}**。做完了告诉我，或者让我先写一版。",
    due_failed: "时间到了：**{what}**。我现在只能提醒你，没能做更多。",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  "zh-HK": {
    booked:
      "記下了。**{when}**，我會寫訊息提醒你「{what}」。你可以在[你的定時任務](/app/scheduled)裡暫停或刪除它。",
    only_open: "只有 Orvane 開啟時我才會醒著。",
    alone: "到時我只會寫給你一個人，不能提醒其他人或群組。",
    moved: "改好了。**{when}**，我會寫訊息提醒你「{what}」。",
    off: "已取消，不會再提醒你「{what}」。",
    kept: "我沒明白新的時間，所以沒有改動。**{when}**：「{what}」。請告訴我日期和時間。",
    ask_when:
      "我沒完全明白是甚麼時候，與其猜，不如問你。我可以只提醒一次，也可以每小時、每天、每星期或每月提醒。例如：*「{example}」*",
    where: "你的所有提醒都在[你的定時任務](/app/scheduled)裡，可以在那裡暫停或刪除。",
    is_full:
      "我沒有記下：你已經有 {count} 個提醒和任務，這裡每個人最多只能有這麼多。請先在[你的定時任務](/app/scheduled)裡暫停或刪除一些，再告訴我一次。",
    ask_each:
      "這好像不止一個提醒，我還沒有記下任何一個。請把每個提醒分開發給我。例如：*「{example}」*",
    ask_which: "這可能指不止一個時間。是哪一個？",
    ask_then: "到那個時間提醒你嗎？想早一點的話，告訴我甚麼時候。",
    ask_whether: "要我每次都提醒嗎？",
    ask_what: "要提醒你甚麼事？例如：*「{example}」*",
    request: "{when}提醒我：{what}",
    sample: "打電話給李娜",
    due: "時間到了：**{what}**。做完了告訴我，或者讓我先寫一版。",
    due_late: "這原定於{when}：**{what}**。做完了告訴我，或者讓我先寫一版。",
    due_failed: "時間到了：**{what}**。我現在只能提醒你，未能做更多。",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  ja: {
    booked:
      "承知しました。**{when}**に「{what}」についてお知らせします。一時停止や削除は[スケジュールタスク](/app/scheduled)でできます。",
    only_open: "お知らせできるのは、Orvane が開いている間だけです。",
    alone: "お知らせはご本人だけに届きます。ほかの人やグループには送れません。",
    moved: "変更しました。**{when}**に「{what}」についてお知らせします。",
    off: "取り消しました。「{what}」のお知らせはしません。",
    kept: "新しい日時が分からなかったので、そのままにしてあります。**{when}**：「{what}」。日にちと時刻を教えてください。",
    ask_when:
      "いつなのか、はっきり分かりませんでした。推測するより、お尋ねします。1回だけでも、毎時・毎日・毎週・毎月でもできます。例：*「{example}」*",
    where:
      "リマインダーはすべて[スケジュールタスク](/app/scheduled)にあります。一時停止や削除もそこでできます。",
    is_full:
      "まだ登録していません。リマインダーとタスクがすでに{count}件あり、ここでは1人がそれ以上持つことはできません。[スケジュールタスク](/app/scheduled)でいくつか一時停止するか削除してから、もう一度お知らせください。",
    ask_each:
      "リマインダーが複数あるようなので、まだどれも登録していません。1件ずつ別のメッセージで送ってください。例：*「{example}」*",
    ask_which: "複数の日時が考えられます。どれでしょうか？",
    ask_then: "その時刻にお知らせしましょうか？ もっと早いほうがよければ、いつか教えてください。",
    ask_whether: "毎回お知らせしましょうか？",
    ask_what: "何についてお知らせしましょうか？ 例：*「{example}」*",
    request: "{when}に「{what}」をリマインドして",
    sample: "イネスに電話",
    due: "時間です：**{what}**。終わったら教えてください。下書きが必要なら作ります。",
    due_late:
      "{when}の予定でした：**{what}**。終わったら教えてください。下書きが必要なら作ります。",
    due_failed: "時間です：**{what}**。今はお知らせすることしかできません。",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  ko: {
    booked:
      "적어 두었어요. **{when}**, “{what}”에 대해 알려 드릴게요. [내 예약 작업](/app/scheduled)에서 일시 중지하거나 삭제할 수 있어요.",
    only_open: "Orvane이 열려 있을 때만 알려 드릴 수 있어요.",
    alone: "알림은 본인에게만 보내요. 다른 사람이나 그룹에는 보낼 수 없어요.",
    moved: "바꿨어요. **{when}**, “{what}”에 대해 알려 드릴게요.",
    off: "취소했어요. “{what}”에 대해 알려 드리지 않을게요.",
    kept: "새 시간을 이해하지 못해서 그대로 두었어요. **{when}**: “{what}”. 날짜와 시간을 말해 주세요.",
    ask_when:
      "언제인지 정확히 이해하지 못했어요. 짐작하기보다 여쭤볼게요. 한 번만 알려 드릴 수도 있고, 매시간, 매일, 매주, 매월 알려 드릴 수도 있어요. 예: *“{example}”*",
    where:
      "모든 알림은 [내 예약 작업](/app/scheduled)에 있어요. 거기서 일시 중지하거나 삭제할 수 있어요.",
    is_full:
      "아직 적어 두지 않았어요. 알림과 작업이 이미 {count}개 있는데, 여기서는 한 사람이 그보다 많이 가질 수 없어요. [내 예약 작업](/app/scheduled)에서 몇 개를 일시 중지하거나 삭제한 뒤 다시 말씀해 주세요.",
    ask_each:
      "알림이 여러 개인 것 같아서 아직 아무것도 적어 두지 않았어요. 하나씩 따로 보내 주세요. 예: *“{example}”*",
    ask_which: "여러 시간으로 이해할 수 있어요. 어느 것인가요?",
    ask_then: "그 시간에 알려 드릴까요? 더 일찍 원하시면 언제인지 말해 주세요.",
    ask_whether: "매번 알려 드릴까요?",
    ask_what: "무엇을 알려 드릴까요? 예: *“{example}”*",
    request: "{when} “{what}” 알려줘",
    sample: "이네스에게 전화하기",
    due: "시간이 됐어요: **{what}**. 끝나면 알려 주세요. 초안이 필요하면 만들어 드릴게요.",
    due_late:
      "{when}에 예정됐던 일이에요: **{what}**. 끝나면 알려 주세요. 초안이 필요하면 만들어 드릴게요.",
    due_failed: "시간이 됐어요: **{what}**. 지금은 알려 드리는 것밖에 할 수 없어요.",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  th: {
    booked:
      "จดไว้แล้ว **{when}** ฉันจะเขียนถึงคุณเรื่อง “{what}” คุณหยุดชั่วคราวหรือลบได้ที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled)",
    only_open: "ฉันตื่นอยู่เฉพาะตอนที่ Orvane เปิดอยู่",
    alone: "ฉันจะเขียนถึงคุณคนเดียว เพราะเตือนคนอื่นหรือกลุ่มไม่ได้",
    moved: "เปลี่ยนแล้ว **{when}** ฉันจะเขียนถึงคุณเรื่อง “{what}”",
    off: "ยกเลิกแล้ว ฉันจะไม่เตือนเรื่อง “{what}”",
    kept: "ฉันไม่เข้าใจเวลาใหม่ จึงคงไว้ตามเดิม **{when}**: “{what}” โปรดบอกวันและเวลา",
    ask_when:
      "ฉันยังไม่แน่ใจว่าเมื่อไร และขอถามดีกว่าเดา ฉันเตือนได้ทั้งครั้งเดียว หรือทุกชั่วโมง ทุกวัน ทุกสัปดาห์ หรือทุกเดือน ตัวอย่าง: *“{example}”*",
    where: "การเตือนทั้งหมดอยู่ที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled) คุณหยุดชั่วคราวหรือลบได้ที่นั่น",
    is_full:
      "ฉันยังไม่ได้จดไว้ คุณมีการเตือนและงานอยู่แล้ว {count} รายการ ซึ่งเป็นจำนวนสูงสุดต่อคนที่นี่ โปรดหยุดชั่วคราวหรือลบบางรายการที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled) แล้วบอกฉันอีกครั้ง",
    ask_each:
      "ดูเหมือนจะมีการเตือนมากกว่าหนึ่งเรื่อง และฉันยังไม่ได้จดเรื่องไหนไว้ โปรดส่งมาทีละเรื่อง ตัวอย่าง: *“{example}”*",
    ask_which: "อาจหมายถึงได้มากกว่าหนึ่งเวลา เวลาไหน",
    ask_then: "ให้ฉันเตือนตอนนั้นไหม ถ้าอยากให้เร็วกว่านั้น บอกเวลาได้เลย",
    ask_whether: "ให้ฉันเตือนทุกครั้งไหม",
    ask_what: "ให้ฉันเตือนเรื่องอะไร ตัวอย่าง: *“{example}”*",
    request: "เตือนฉัน{when}: {what}",
    sample: "โทรหาอิเนส",
    due: "ถึงเวลาแล้ว: **{what}** บอกฉันเมื่อเสร็จ หรือให้ฉันร่างฉบับแรกให้ก็ได้",
    due_late: "เรื่องนี้กำหนดไว้{when}: **{what}** บอกฉันเมื่อเสร็จ หรือให้ฉันร่างฉบับแรกให้ก็ได้",
    due_failed: "ถึงเวลาแล้ว: **{what}** ตอนนี้ฉันทำได้แค่เตือน",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
};

export function reminderText(
  locale: string,
  key: ReminderTextKey,
  values: MessageValues = {},
): string {
  return translate(catalogs, locale, key, values);
}

/** Texts that pages say, too. */
export const sharedTexts = (locale: string) => (key: string, values: MessageValues) =>
  translate(desktopCatalogs, locale, key, values);
