// What teammates say about reminders, in the language in which they were asked.

import { desktopCatalogs } from "@orvane/protocol/i18n/desktop/catalogs";
import { type MessageValues, translate } from "@orvane/protocol/i18n/messages";

/**
 * These entries set the list of keys for all languages. The names in braces are filled in by
 * whoever asks for the text, so a translation may move them within its sentence but must keep
 * their spelling. "what" is both a key, the label of a field, and a name in braces, the matter of
 * the reminder; the two are unrelated. The stars and the link to /app/scheduled are part of the
 * text and recur in the translations.
 */
const english = {
  booked:
    "It's in the book. **{when}**, I'll write to you about “{what}”. You can pause or delete it under [Your scheduled jobs](/app/scheduled).",
  only_open: "I only wake up while Orvane is open.",
  moved: "Moved. **{when}**, I'll write to you about “{what}”.",
  off: "It's off. I won't remind you of “{what}”.",
  where:
    "All your reminders are under [Your scheduled jobs](/app/scheduled). You can pause or delete them there.",
  ask: "Choose when, and I'll write to you. The reminders that you have already are under [Your scheduled jobs](/app/scheduled).",
  not_ahead: "That time has passed already, or never comes. Which one shall it be?",
  what: "What",
  when: "When",
  which_day: "Day",
  other_time: "Another time",
  not_at_all: "Not at all",
  on_date: "On a date",
  every_month: "Every month",
  remind: "Remind me",
  change: "Change the time",
  is_full:
    "I haven't booked it: you have {count} reminders and jobs already, and one person can't have more here. Pause or delete some under [Your scheduled jobs](/app/scheduled), then ask me again.",
  due: "It's time: **{what}**.",
  due_late: "This was due {when}: **{what}**.",
  due_failed: "It's time: **{what}**. I can't do more about it right now.",
  due_waiting:
    "It's time: **{what}**. My model is out of reach. I'll see to this as soon as it answers.",
  day_time: "{day} {time}",
  date_time: "on {day} {time}",
} as const;

/**
 * Taken from the English texts, so there is no second list to maintain. A key added there is
 * missing from the other languages until each has its text, and the type check says so. A key
 * removed there turns its translations into errors as well.
 */
type ReminderTextKey = keyof typeof english;

/**
 * The inner type asks every language for every key, but the outer one takes any string, so a
 * language that is absent altogether is not reported. The languages are the same eight for which
 * reminder-request.ts has a pattern. Small words around a name in braces belong to the sentence
 * and not to the value: English writes "on {day} {time}" and Spanish "el {day} {time}", while the
 * others put nothing in front, and Japanese sets its に behind {when}. A value that brought such a
 * word along would say it twice.
 */
const catalogs: Readonly<Record<string, Readonly<Record<ReminderTextKey, string>>>> = {
  en: english,
  es: {
    booked:
      "Anotado. **{when}** te escribiré sobre «{what}». Puedes pausarlo o eliminarlo en [Tus tareas programadas](/app/scheduled).",
    only_open: "Solo me despierto mientras Orvane está abierto.",
    moved: "Cambiado. **{when}** te escribiré sobre «{what}».",
    off: "Cancelado. No te recordaré «{what}».",
    where:
      "Todos tus recordatorios están en [Tus tareas programadas](/app/scheduled). Allí puedes pausarlos o eliminarlos.",
    ask: "Elige cuándo, y te escribo. Los recordatorios que ya tienes están en [Tus tareas programadas](/app/scheduled).",
    not_ahead: "Ese momento ya ha pasado, o no llega nunca. ¿Cuál ponemos?",
    what: "Qué",
    when: "Cuándo",
    which_day: "Día",
    other_time: "En otro momento",
    not_at_all: "Nunca",
    on_date: "En una fecha",
    every_month: "Cada mes",
    remind: "Recuérdamelo",
    change: "Cambiar la hora",
    is_full:
      "No lo he anotado: ya tienes {count} recordatorios y tareas, y aquí nadie puede tener más. Pausa o elimina alguno en [Tus tareas programadas](/app/scheduled) y vuelve a pedírmelo.",
    due: "Es la hora: **{what}**.",
    due_late: "Esto era para {when}: **{what}**.",
    due_failed: "Es la hora: **{what}**. Ahora mismo no puedo hacer más.",
    due_waiting:
      "Es la hora: **{what}**. No puedo acceder a mi modelo. Me ocuparé en cuanto responda.",
    day_time: "{day} {time}",
    date_time: "el {day} {time}",
  },
  pt: {
    booked:
      "Anotado. **{when}**, escrevo para você sobre “{what}”. Você pode pausar ou excluir em [Suas tarefas agendadas](/app/scheduled).",
    only_open: "Só acordo enquanto o Orvane está aberto.",
    moved: "Mudei. **{when}**, escrevo para você sobre “{what}”.",
    off: "Cancelado. Não vou lembrar você de “{what}”.",
    where:
      "Todos os seus lembretes estão em [Suas tarefas agendadas](/app/scheduled). Lá você pode pausar ou excluir.",
    ask: "Escolha quando, e eu escrevo para você. Os lembretes que você já tem estão em [Suas tarefas agendadas](/app/scheduled).",
    not_ahead: "Esse momento já passou, ou nunca chega. Qual vai ser?",
    what: "O quê",
    when: "Quando",
    which_day: "Dia",
    other_time: "Em outro momento",
    not_at_all: "Nunca",
    on_date: "Em uma data",
    every_month: "Todo mês",
    remind: "Lembre-me",
    change: "Mudar o horário",
    is_full:
      "Não anotei: você já tem {count} lembretes e tarefas, e aqui ninguém pode ter mais. Pause ou exclua alguns em [Suas tarefas agendadas](/app/scheduled) e me peça de novo.",
    due: "Está na hora: **{what}**.",
    due_late: "Isto era para {when}: **{what}**.",
    due_failed: "Está na hora: **{what}**. Agora não consigo fazer mais do que avisar.",
    due_waiting:
      "Está na hora: **{what}**. Meu modelo está fora de alcance. Cuido disso assim que ele responder.",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  "zh-CN": {
    booked:
      "记下了。**{when}**，我会写信息提醒你“{what}”。你可以在[你的定时任务](/app/scheduled)里暂停或删除它。",
    only_open: "只有 Orvane 打开时我才会醒着。",
    moved: "改好了。**{when}**，我会写信息提醒你“{what}”。",
    off: "已取消，不会再提醒你“{what}”。",
    where: "你的所有提醒都在[你的定时任务](/app/scheduled)里，可以在那里暂停或删除。",
    ask: "选好时间，到时我会写信息给你。已有的提醒都在[你的定时任务](/app/scheduled)里。",
    not_ahead: "这个时间已经过了，或者根本没有这一天。改成什么时候？",
    what: "事项",
    when: "时间",
    which_day: "日期",
    other_time: "其他时间",
    not_at_all: "不用提醒",
    on_date: "指定日期",
    every_month: "每个月",
    remind: "提醒我",
    change: "更改时间",
    is_full:
      "我没有记下：你已经有 {count} 个提醒和任务，这里每个人最多只能有这么多。请先在[你的定时任务](/app/scheduled)里暂停或删除一些，再告诉我一次。",
    due: "时间到了：**{what}**。",
    due_late: "这原定于{when}：**{what}**。",
    due_failed: "时间到了：**{what}**。我现在只能提醒你，没能做更多。",
    due_waiting: "时间到了：**{what}**。我暂时连不上模型，等它有响应后就处理。",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  "zh-HK": {
    booked:
      "記下了。**{when}**，我會寫訊息提醒你「{what}」。你可以在[你的定時任務](/app/scheduled)裡暫停或刪除它。",
    only_open: "只有 Orvane 開啟時我才會醒著。",
    moved: "改好了。**{when}**，我會寫訊息提醒你「{what}」。",
    off: "已取消，不會再提醒你「{what}」。",
    where: "你的所有提醒都在[你的定時任務](/app/scheduled)裡，可以在那裡暫停或刪除。",
    ask: "選好時間，到時我會寫訊息給你。已有的提醒都在[你的定時任務](/app/scheduled)裡。",
    not_ahead: "這個時間已經過了，或者根本沒有這一天。改成甚麼時候？",
    what: "事項",
    when: "時間",
    which_day: "日期",
    other_time: "其他時間",
    not_at_all: "不用提醒",
    on_date: "指定日期",
    every_month: "每個月",
    remind: "提醒我",
    change: "更改時間",
    is_full:
      "我沒有記下：你已經有 {count} 個提醒和任務，這裡每個人最多只能有這麼多。請先在[你的定時任務](/app/scheduled)裡暫停或刪除一些，再告訴我一次。",
    due: "時間到了：**{what}**。",
    due_late: "這原定於{when}：**{what}**。",
    due_failed: "時間到了：**{what}**。我現在只能提醒你，未能做更多。",
    due_waiting: "時間到了：**{what}**。我暫時連不上模型，等它有回應後就處理。",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  ja: {
    booked:
      "承知しました。**{when}**に「{what}」についてお知らせします。一時停止や削除は[スケジュールタスク](/app/scheduled)でできます。",
    only_open: "お知らせできるのは、Orvane が開いている間だけです。",
    moved: "変更しました。**{when}**に「{what}」についてお知らせします。",
    off: "取り消しました。「{what}」のお知らせはしません。",
    where:
      "リマインダーはすべて[スケジュールタスク](/app/scheduled)にあります。一時停止や削除もそこでできます。",
    ask: "いつがよいか選んでください。その時刻にお知らせします。登録済みのリマインダーは[スケジュールタスク](/app/scheduled)にあります。",
    not_ahead: "その日時はもう過ぎているか、存在しません。いつにしましょうか？",
    what: "内容",
    when: "いつ",
    which_day: "日にち",
    other_time: "別の日時",
    not_at_all: "お知らせしない",
    on_date: "日付を指定",
    every_month: "毎月",
    remind: "リマインドする",
    change: "日時を変更",
    is_full:
      "まだ登録していません。リマインダーとタスクがすでに{count}件あり、ここでは1人がそれ以上持つことはできません。[スケジュールタスク](/app/scheduled)でいくつか一時停止するか削除してから、もう一度お知らせください。",
    due: "時間です：**{what}**。",
    due_late: "{when}の予定でした：**{what}**。",
    due_failed: "時間です：**{what}**。今はお知らせすることしかできません。",
    due_waiting:
      "時間です：**{what}**。今はモデルにつながりません。応答があり次第、取りかかります。",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  ko: {
    booked:
      "적어 두었어요. **{when}**, “{what}”에 대해 알려 드릴게요. [내 예약 작업](/app/scheduled)에서 일시 중지하거나 삭제할 수 있어요.",
    only_open: "Orvane이 열려 있을 때만 알려 드릴 수 있어요.",
    moved: "바꿨어요. **{when}**, “{what}”에 대해 알려 드릴게요.",
    off: "취소했어요. “{what}”에 대해 알려 드리지 않을게요.",
    where:
      "모든 알림은 [내 예약 작업](/app/scheduled)에 있어요. 거기서 일시 중지하거나 삭제할 수 있어요.",
    ask: "언제가 좋은지 골라 주세요. 그때 알려 드릴게요. 이미 있는 알림은 [내 예약 작업](/app/scheduled)에 있어요.",
    not_ahead: "그 시간은 이미 지났거나 없는 날짜예요. 언제로 할까요?",
    what: "내용",
    when: "언제",
    which_day: "날짜",
    other_time: "다른 시간",
    not_at_all: "알리지 않기",
    on_date: "날짜 지정",
    every_month: "매월",
    remind: "알려 줘",
    change: "시간 바꾸기",
    is_full:
      "아직 적어 두지 않았어요. 알림과 작업이 이미 {count}개 있는데, 여기서는 한 사람이 그보다 많이 가질 수 없어요. [내 예약 작업](/app/scheduled)에서 몇 개를 일시 중지하거나 삭제한 뒤 다시 말씀해 주세요.",
    due: "시간이 됐어요: **{what}**.",
    due_late: "{when}에 예정됐던 일이에요: **{what}**.",
    due_failed: "시간이 됐어요: **{what}**. 지금은 알려 드리는 것밖에 할 수 없어요.",
    due_waiting:
      "시간이 됐어요: **{what}**. 지금은 모델에 연결할 수 없어요. 응답이 오는 대로 처리할게요.",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
  th: {
    booked:
      "จดไว้แล้ว **{when}** ฉันจะเขียนถึงคุณเรื่อง “{what}” คุณหยุดชั่วคราวหรือลบได้ที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled)",
    only_open: "ฉันตื่นอยู่เฉพาะตอนที่ Orvane เปิดอยู่",
    moved: "เปลี่ยนแล้ว **{when}** ฉันจะเขียนถึงคุณเรื่อง “{what}”",
    off: "ยกเลิกแล้ว ฉันจะไม่เตือนเรื่อง “{what}”",
    where: "การเตือนทั้งหมดอยู่ที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled) คุณหยุดชั่วคราวหรือลบได้ที่นั่น",
    ask: "เลือกเวลา แล้วฉันจะเขียนถึงคุณ การเตือนที่มีอยู่แล้วอยู่ที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled)",
    not_ahead: "เวลานั้นผ่านไปแล้ว หรือไม่มีวันนั้น จะเป็นเมื่อไรดี",
    what: "เรื่อง",
    when: "เมื่อไร",
    which_day: "วัน",
    other_time: "เวลาอื่น",
    not_at_all: "ไม่ต้องเตือน",
    on_date: "ระบุวันที่",
    every_month: "ทุกเดือน",
    remind: "เตือนฉัน",
    change: "เปลี่ยนเวลา",
    is_full:
      "ฉันยังไม่ได้จดไว้ คุณมีการเตือนและงานอยู่แล้ว {count} รายการ ซึ่งเป็นจำนวนสูงสุดต่อคนที่นี่ โปรดหยุดชั่วคราวหรือลบบางรายการที่ [งานตามกำหนดเวลาของคุณ](/app/scheduled) แล้วบอกฉันอีกครั้ง",
    due: "ถึงเวลาแล้ว: **{what}**",
    due_late: "เรื่องนี้กำหนดไว้{when}: **{what}**",
    due_failed: "ถึงเวลาแล้ว: **{what}** ตอนนี้ฉันทำได้แค่เตือน",
    due_waiting: "ถึงเวลาแล้ว: **{what}** ตอนนี้ฉันเชื่อมต่อกับโมเดลไม่ได้ จะจัดการทันทีที่โมเดลตอบ",
    day_time: "{day} {time}",
    date_time: "{day} {time}",
  },
};

/**
 * Gives one text in the language asked for. The key is checked by type, so a misspelled one does
 * not compile. Values are not checked against the text: "booked" needs both "when" and "what",
 * "is_full" needs "count", and the caller has to know that. Texts without braces, such as
 * "only_open" or "where", are called with the key alone, and the empty default stands in.
 */
export function reminderText(
  locale: string,
  key: ReminderTextKey,
  values: MessageValues = {},
): string {
  // The catalogs here hold only the reminder texts. sharedTexts below hands the same function the
  // desktop catalogs instead and takes any string as a key, so the two sets of keys never mix.
  return translate(catalogs, locale, key, values);
}

/** Texts that pages say, too. */
export const sharedTexts = (locale: string) => (key: string, values: MessageValues) =>
  translate(desktopCatalogs, locale, key, values);
