// What people ask for in a day, as they type it, in all eight languages: dialects of time, several
// days, questions and changes of mind. Behind each stands what is booked, or "-" where nothing may
// be: whoever isn't understood is asked.

import { wallTimeAt } from "@orvane/protocol/time-zones";
import { afterEach, expect, test, vi } from "vitest";
import type { When } from "../when/reckon.ts";
import { replyTo } from "./choose.ts";

const timeZone = "Europe/Berlin";

const said: Readonly<Record<string, string>> = {
  "2026-03-04T10:15:00+01:00": `
    remind me half nine tomorrow to ring the dentist = 3-5 9:30 ring the dentist
    I need to take my pills at 8 every night pls remind me = -
    Remind me to call mum at 5 and dad at 6 = -
    remind me 15 minutes before my 3 o'clock meeting = -
    remindme at 4pm to get milk = 3-4 16:00 get milk
    The dentist is Friday at 2, remind me an hour before = -
    remind me to send the invoice by end of day friday = -
    set a reminder for 6 march 14:00 call with Priya = 3-6 14:00 call with Priya
    remind me first thing tomorrow to email HR = -
    Don't forget to remind me tomorrow at 9 to call the bank = 3-5 9:00 call the bank
    remind me a week from friday to renew the passport = -
    I was wondering if you could maybe remind me on saturday morning to pick up the cake = 3-7 9:00 pick up the cake
    remind me between 3 and 4 to phone the plumber = -
    remind me at 1800 to leave = 3-4 18:00 leave
    remind me 5 to 3 to leave = -
    remind me Tuesdays at 7pm to put the bins out = 0 19 * * 2 put the bins out
    Mañana tengo dentista a las 4, recuérdamelo una hora antes = -
    recuérdame a las 3 menos 10 recoger a los niños = 3-4 14:50 recoger a los niños
    ponme un recordatorio pal viernes a las 10 renovar el dni = 3-6 10:00 renovar el dni
    recuérdame el lunes de la semana que viene pedir cita = 3-9 9:00 pedir cita
    qué me ibas a recordar mañana? = -
    recuérdame mañana por la mañana regar las plantas = 3-5 9:00 regar las plantas
    no me recuerdes lo del banco = -
    recuérdame comprar 3 entradas para el sábado = -
    hoy a las 20h recuérdame ver el partido = 3-4 20:00 ver el partido
    recuérdame a la 1 y cuarto poner la comida = 3-4 13:15 poner la comida
    recuérdame a las 5 y 20 llamar a Ana = 3-4 17:20 llamar a Ana
    recuérdame en 1h y 30 min apagar el horno = 3-4 11:45 apagar el horno
    me lembra amanhã as 9 e meia de ligar pro dentista = 3-5 9:30 ligar pro dentista
    me lembre de tomar o remédio de 8 em 8 horas = 0 */8 * * * tomar o remédio
    me avisa daqui 20 min pra tirar o bolo do forno = 3-4 10:35 tirar o bolo do forno
    segunda a sexta 8h15 me lembra de bater o ponto = 15 8 * * 1-5 bater o ponto
    me lembra às 15 pras 3 de sair = 3-4 14:45 sair
    me lembra ao meio-dia e meia de almoçar = 3-4 12:30 almoçar
    não me deixa esquecer de ligar pra vó domingo = 3-8 9:00 ligar pra vó
    me lembra hoje 18h30 de passar na farmácia = 3-4 18:30 passar na farmácia
    me lembra no dia 1º de cada mês de pagar o aluguel = 0 9 1 * * pagar o aluguel
    que lembretes eu tenho? = -
    me lembra em 1h30 de desligar o forno = 3-4 11:45 desligar o forno
    me lembra 2x por dia de tomar água = -
    me lembra às 4 e 10 de ligar pro banco = 3-4 16:10 ligar pro banco
    明早8点叫我起床 = 3-5 8:00 起床
    每天晚上十点提醒我吃药 = 0 22 * * * 吃药
    提醒我后天给妈妈打电话祝她生日快乐 = 3-6 9:00 给妈妈打电话祝她生日快乐
    工作日早上7点50提醒我出门 = 50 7 * * 1-5 出门
    过半小时提醒我关空调 = 3-4 10:45 关空调
    今晚提醒我明天早上要交房租 = 3-4 19:00 明天早上要交房租
    一会儿提醒我喝水 = -
    下个月1号提醒我交物业费 = 4-1 9:00 交物业费
    3月20号下午2点提醒我去医院复查 = 3-20 14:00 去医院复查
    凌晨4点半提醒我看球 = 3-5 4:30 看球
    明天下午两三点提醒我取快递 = -
    每周二四六早上7点提醒我跑步 = 0 7 * * 2,4,6 跑步
    明天别忘了提醒我带身份证 = 3-5 9:00 带身份证
    3点05分提醒我取外卖 = 3-4 15:05 取外卖
    聽日朝早9點提我打俾牙醫 = 3-5 9:00 打俾牙醫
    下晝三點三提醒我接囡囡 = 3-4 15:15 接囡囡
    兩點九提醒我出門口 = 3-4 14:45 出門口
    三點搭九提醒我出門口 = 3-4 15:45 出門口
    逢星期三晚8點提醒我倒垃圾 = 0 20 * * 3 倒垃圾
    每逢星期一三五朝早7點提醒我跑步 = 0 7 * * 1,3,5 跑步
    下個禮拜二提醒我交表 = 3-10 9:00 交表
    半個鐘後提我熄爐 = 3-4 10:45 熄爐
    廿分鐘後提醒我熄爐 = 3-4 10:35 熄爐
    月尾提醒我交租 = 3-31 9:00 交租
    仲有幾多個提醒? = -
    星期日朝早7點三個字提醒我行山 = 3-8 7:15 行山
    個半鐘後提醒我攞衫 = 3-4 11:45 攞衫
    下星期五下晝5點前提醒我交報告 = -
    麻煩你聽日12點提醒我訂位食晚飯 = 3-5 12:00 訂位食晚飯
    一個鐘之後提醒我收衫 = 3-4 11:15 收衫
    毎週火曜と金曜の朝8時にゴミ出しをリマインドして = 0 8 * * 2,5 ゴミ出し
    30分後に洗濯物干すのリマインドお願い = 3-4 10:45 洗濯物干す
    今夜9時に薬飲むの教えて = 3-4 21:00 薬飲む
    3時間おきに水を飲むようリマインドして = 0 */3 * * * 水を飲む
    木曜の夜にカレーの材料買うのリマインドして = 3-5 19:00 カレーの材料買う
    夜中の1時に試合を見るのをリマインドして = 3-5 1:00 試合を見る
    毎月最終金曜日に経費精算をリマインドして = -
    毎日22時に日記書くのをリマインドして = 0 22 * * * 日記書く
    明日じゃなくて明後日の10時に電話をリマインドして = -
    土日の朝9時に散歩をリマインドして = -
    明日15:30に佐藤さんへ返信、リマインドよろしく = 3-5 15:30 佐藤さんへ返信
    あと10分でお風呂の火を止めるってリマインドして = 3-4 10:25 お風呂の火を止める
    3시 반에 애들 데리러 가라고 알려줘 = 3-4 15:30 애들 데리러 가라고
    이따 5시에 우유 사라고 알려줘 = 3-4 17:00 우유 사라고
    담주 화요일 10시에 치과 예약 알려줘 = 3-10 10:00 치과 예약
    낼 3시에 택배 찾으라고 알려줘 = 3-5 15:00 택배 찾으라고
    3시 5분 전에 알려줘 = -
    주중 아침 8시에 출근 체크 알려줘 = 0 8 * * 1-5 출근 체크
    내일 비 오는지 알려줘 = -
    두시 십오분에 회의 들어가라고 알려줘 = 3-4 14:15 회의 들어가라고
    내일 열두시 반에 은행 가라고 알려줘 = 3-5 12:30 은행 가라고
    매주 화 목 저녁 7시에 운동 알려줘 = -
    다음주 월요일 오후 2시 치과 알려줘 = -
    한시간반뒤에 빨래 널라고 알려줘 = 3-4 11:45 빨래 널라고
    อีก 20 นาทีเตือนปิดเตา = 3-4 10:35 ปิดเตา
    สี่โมงเย็นเตือนโทรหาแม่ = 3-4 16:00 โทรหาแม่
    เที่ยงครึ่งเตือนกินข้าว = 3-4 12:30 กินข้าว
    มะรืนนี้บ่ายโมงเตือนประชุม = 3-6 13:00 ประชุม
    จันทร์-ศุกร์ 8 โมงเช้าเตือนตอกบัตร = 0 8 * * 1-5 ตอกบัตร
    เตือนหน่อยว่ามีประชุม 4 โมง = -
    อย่าลืมเตือนฉันพรุ่งนี้ 9 โมงให้โทรหาแม่ = 3-5 9:00 โทรหาแม่
    ทุ่มนึงเตือนดูข่าว = 3-4 19:00 ดูข่าว
    วันอังคารหน้า 10 โมงเตือนไปหาหมอ = 3-10 10:00 ไปหาหมอ
    วันเว้นวันเตือนรดน้ำต้นไม้ = -
    remind me to meet Jo at 7-Eleven at 6pm = 3-4 18:00 meet Jo at 7-Eleven
    remind me to book a table for 4 at 8 tonight = 3-4 20:00 book a table for 4
    remind me in 2-3 hours to stretch = -
    remind me to watch channel 4 at nine tonight = 3-4 21:00 watch channel 4
    remind me in 45 mins. laundry = 3-4 11:00 laundry
    remind me Sunday night bins = -
    my flight's at 6am friday so remind me thursday at 8pm to pack = 3-5 20:00 pack
    remind me on weekends at 10 to call gran = -
    could you set up a reminder for me for tomorrow at 3 about the invoice? = 3-5 15:00 the invoice
    Reminder: team lunch Friday 12:30 = 3-6 12:30 team lunch
    remind me at 9 tomorrow not to park on Main St = 3-5 9:00 not to park on Main St
    remind me next tuesday morning about the boiler = 3-10 9:00 the boiler
    I keep forgetting my meds, remind me daily at 8am = -
    remind me to check the oven in 20 = -
    remind me half ten tonight to lock up = 3-4 22:30 lock up
    recuérdame reservar mesa para 4 a las 8 = -
    recuérdame tipo 7 llamar a mamá = -
    necesito que me recuerdes mañana a las 9 lo del seguro = 3-5 9:00 lo del seguro
    quiero que me recuerdes a las 5 sacar al perro = 3-4 17:00 sacar al perro
    recuérdame a las 22:30 apagar la calefaccion = 3-4 22:30 apagar la calefaccion
    recuérdame el 20/3 comprar un regalo = 3-20 9:00 comprar un regalo
    me puedes avisar a las 3? = -
    me lembra de ligar pra mãe às sete da noite = 3-4 19:00 ligar pra mãe
    preciso que você me lembre amanhã às 9 do seguro = 3-5 9:00 seguro
    me lembra em 2 ou 3 horas de comer = -
    me lembra todo dia útil às 8 de bater ponto = 0 8 * * 1-5 bater ponto
    me lembre, por favor, na sexta às 18h, de fechar o caixa = 3-6 18:00 fechar o caixa
    me lembra a cada 15 dias de trocar o filtro = -
    提醒我两三个小时后吃药 = -
    提醒我大概三点左右去接孩子 = 3-4 15:00 去接孩子
    周一三五早上7点提醒我跑步 = -
    明天早上7点半叫醒我 = -
    提醒我2小时后去7-11买咖啡 = 3-4 12:15 去7-11买咖啡
    这个月25号提醒我交社保 = 3-25 9:00 交社保
    提醒我周五下午3点到5点有培训 = -
    明天提醒我8点开会 = 3-5 8:00 开会
    今晚食完飯提醒我食藥 = -
    兩三個鐘後提醒我 = -
    四點八提我走 = 3-4 16:40 走
    聽日提我帶遮 = 3-5 9:00 帶遮
    十五分鐘後提我收衫 = 3-4 10:30 收衫
    下個月尾提醒我續約 = 4-30 9:00 續約
    逢一三五朝早7點提醒我跑步 = -
    4人分の予約を18時にリマインドして = 3-4 18:00 4人分の予約
    平日の朝7時半に起こして = -
    午後イチに電話をリマインドして = -
    来週の火曜か水曜に病院をリマインドして = -
    忘れないように明日の10時に銀行に行くと教えて = 3-5 10:00 銀行に行く
    今月25日の給料日に振込をリマインドして = -
    내일 아침 7시 반에 일어나라고 알려줘 = 3-5 7:30 일어나라고
    이번 주 금요일 오후 5시에 주간보고 내라고 알려줘 = 3-6 17:00 주간보고 내라고
    저녁 7시쯤 엄마한테 전화하라고 알려줘 = -
    내일 말고 모레 10시에 은행 가라고 알려줘 = -
    오늘 안으로 세금 내라고 알려줘 = -
    모레 낮 12시에 택배 보내라고 리마인드해줘 = 3-6 12:00 택배 보내라고
    내일 오전 중에 메일 보내라고 알려줘 = -
    อีกสองสามชั่วโมงเตือนให้พัก = -
    ทุกวันจันทร์ พุธ ศุกร์ 7 โมงเช้าเตือนไปวิ่ง = 0 7 * * 1,3,5 ไปวิ่ง
    เตือนฉันประมาณบ่ายสามให้ไปรับลูก = 3-4 15:00 ไปรับลูก
    3 โมงเช้าเตือนดูบอล = 3-5 9:00 ดูบอล
    วันศุกร์นี้ตอนเย็นเตือนซื้อของ = 3-6 19:00 ซื้อของ
    พรุ่งนี้มีนัดหมอ 10 โมง เตือนด้วย = -
    ทุกวันที่ 1 และ 15 เตือนจ่ายเงิน = -
    ก่อนนอนเตือนปิดไฟ = -
    3日以内に返信するようリマインドして = -
    เตือนตอบเมลภายใน 3 วัน = -
    ทุ่มครึ่งเตือนดูข่าว = 3-4 19:30 ดูข่าว
    remind me to log off at 11pm sharp = 3-4 23:00 log off
    เตือนวันนี้บ่ายสองโมงสี่สิบห้าให้โทรกลับ = 3-4 14:45 โทรกลับ`,
  "2026-03-06T17:50:00+01:00": `
    would you mind reminding me at 7 to feed the cat? = 3-6 19:00 feed the cat
    remind me to stretch every 90 minutes = -
    remind me 8.30 tomorrow kids dentist = -
    remind me today at 5 to leave = -
    remind me quarterly to do VAT = -
    recuérdame a las 7 y media de la mañana del lunes coger el tren = 3-9 7:30 coger el tren
    mañana a las diez recuérdame lo de Juan = 3-7 10:00 lo de Juan
    me lembra segunda às 8 em ponto da prova = 3-9 8:00 prova
    me lembra 8h da noite de tomar remedio = 3-6 20:00 tomar remedio
    me lembra de ligar pro João às 3 da tarde de segunda = 3-9 15:00 ligar pro João
    提醒我每周五下午4点半写周报 = 30 16 * * 5 写周报
    提醒我8号晚上7点看电影 = 3-8 19:00 看电影
    提醒我 3 月 8 日 给妈妈买花 = 3-8 9:00 给妈妈买花
    聽日朝早提我交功課 = 3-7 9:00 交功課
    今晚八點九提我睇劇 = 3-6 20:45 睇劇
    日曜の朝8時にゴミを出すようにリマインドしてください = 3-8 8:00 ゴミを出す
    20分後にオーブン見るのリマインドして = 3-6 18:10 オーブン見る
    토요일 점심때 엄마한테 전화하라고 알려줘 = -
    วันจันทร์หน้า 9 โมงเตือนเตรียมประชุม = 3-9 9:00 เตรียมประชุม
    2 ทุ่ม 15 เตือนกินยา = 3-6 20:15 กินยา
    พรุ่งนี้เตือนฉันว่าวันเกิดแม่ = -`,
  "2026-03-04T23:40:00+01:00": `
    remind me at 8 tomorrow to take the bins out = 3-5 8:00 take the bins out
    remind me in 30 minutes to sleep = 3-5 0:10 sleep
    remind me at half past midnight to sleep = -
    remind me at 1 to stop reading = -
    remind me today to buy milk = -
    remind me on wednesday at 9 to call = 3-11 9:00 call
    明早8点提醒我开会 = 3-5 8:00 开会
    明天凌晨1点提醒我睡觉 = 3-5 1:00 睡觉
    半夜1点提醒我睡觉 = 3-5 1:00 睡觉
    밤 1시에 자라고 알려줘 = 3-5 1:00 자라고
    25時に寝るのをリマインドして = -
    深夜1時に寝るのをリマインドして = 3-5 1:00 寝る
    เที่ยงคืนครึ่งเตือนให้นอน = -
    recuérdame a la 1 de la madrugada dormir = 3-5 1:00 dormir
    recuérdame a la una de la noche dormir = 3-5 1:00 dormir
    me lembra à meia-noite e meia de dormir = -`,
  "2026-03-05T01:20:00+01:00": `
    remind me at 8 to take the bins out = 3-5 8:00 take the bins out
    remind me in the morning to call Ann = 3-5 9:00 call Ann
    remind me on thursday at 10 to call Ann = -
    明日の15時に会議をリマインドして = -
    พรุ่งนี้ 9 โมงเตือนประชุม = -
    amanhã às 9 me lembra de ligar = -`,
  "2026-03-31T16:20:00+02:00": `
    remind me next month on the 31st to pay rent = -
    remind me on the 1st to pay rent = 4-1 9:00 pay rent
    remind me every month on the 31st to pay rent = -
    remind me tomorrow at 4 to pay = 4-1 16:00 pay
    remind me at 5 to pay = 3-31 17:00 pay
    remind me in two weeks to pay rent = 4-14 16:20 pay rent
    remind me on wednesday next week at 10 to pay = 4-8 10:00 pay
    月底提醒我交房租 = -
    1号提醒我交房租 = 4-1 9:00 交房租
    매달 말일에 월세 알려줘 = 0 9 L * * 월세
    สิ้นเดือนเตือนจ่ายค่าเช่า = -
    no fim do mês me lembra de pagar = -`,
  "2026-03-28T22:30:00+01:00": `
    remind me tomorrow at 2:30 am to check the server = 3-29 3:30 check the server
    remind me in 24 hours to call = 3-29 23:30 call
    remind me every day at 2:30 am to check = 30 2 * * * check`,
  "2026-10-24T22:30:00+02:00": `
    remind me in 5 hours to check the server = 10-25 2:30 check the server`,
  "2026-12-31T21:00:00+01:00": `
    remind me on january 2 at 10 to call = 2027-1-2 10:00 call
    remind me tomorrow to call = 2027-1-1 9:00 call
    remind me next year on 5 may to call = -
    明年1月5号提醒我续费 = -`,
};

const rows = Object.entries(said).flatMap(([now, lines]) =>
  lines
    .trim()
    .split("\n")
    .map((line) => [now, ...line.trim().split(" = ")] as [string, string, string]),
);

function short(when: When): string {
  if (when.kind === "often") return when.schedule;
  const { year, month, day, hour, minute } = wallTimeAt(when.at, timeZone);
  const date = `${month}-${day} ${hour}:${String(minute).padStart(2, "0")}`;
  return year === 2026 ? date : `${year}-${date}`;
}

afterEach(() => vi.useRealTimers());

test.each(rows)("at %s: %s", (now, content, expected) => {
  vi.useFakeTimers({ now: Date.parse(now), toFake: ["Date"] });
  const { tasks = [] } = replyTo({
    content,
    locale: "en",
    script: "general",
    firstName: "Ana",
    timeZone,
    files: [],
    hasComputer: false,
    tools: [],
  });
  expect(tasks.map((task) => `${short(task)} ${task.prompt}`).join() || "-").toBe(expected);
});
