/*
 * Provides the Thai texts for agent usage, computer permissions and account approvals, as
 * constants keyed like their English counterparts through AtHomeTranslation. Two situations that
 * both silence the agents are worded apart and should stay so. In one the member has used up the
 * monthly limit, which a reset or an administrator's raise ends. In the other an administrator has
 * set the limit to 0, and the text names only a raise. Braced names are the one variable part, and
 * their spelling must stay as it is for the values to be found.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * Thai does not inflect the noun and puts a classifier after the number, so "{count} ตัว" works
 * for 1 and for 10 without plural branches. Sentences carry no full stop here; a space marks the
 * break, and removing it would run two statements together. {date} comes right after วันที่, so a
 * value that begins with that word would show it twice. The questions end in ใช่ไหม instead of a
 * question mark. The settings path การตั้งค่า → ตัวเชื่อมต่อ appears in four texts, which have to
 * change together.
 */
export const thaiAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint": "ป้อน 0 เพื่อหยุดการใช้เอเจนต์ของสมาชิกนี้ชั่วคราว",
  "at_home.agent-marketplace.approval.slots": "เพิ่มเอเจนต์ {count} ตัว",
  "at_home.settings.account.preferences.language_hint": "มีผลกับคอมพิวเตอร์เครื่องนี้เท่านั้น",
  "at_home.settings.agents.directory_cloud_agents": "เพื่อนร่วมทีม AI",
  "at_home.settings.agents.directory_new_agent_hint": "ใน Orvane หรือโปรแกรมอื่น",
  "at_home.settings.agents.profile_runtime_cloud": "เพื่อนร่วมทีม AI",
  "at_home.settings.agents.page_pill_cloud": "AI",
  "at_home.settings.agents.field_monthly_budget_hint": "ป้อน 0 เพื่อหยุดเอเจนต์นี้ชั่วคราว",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "ป้อนจำนวนเครดิต หากเว้นว่างจะไม่มีขีดจำกัด 0 จะหยุดเอเจนต์นี้ชั่วคราว",
  "at_home.settings.agents.create.runtime_cloud": "ใน Orvane เอง",
  "at_home.settings.agents.create.runtime_cloud_hint": "พร้อมใช้ทุกครั้งที่ Orvane ทำงานอยู่",
  "at_home.settings.threads.member_limit_hint":
    "คุณส่งข้อความต่อได้ แต่เอเจนต์จะไม่ตอบคุณจนกว่าขีดจำกัดจะรีเซ็ตวันที่ {date} หรือผู้ดูแลสเปซเพิ่มให้",
  "at_home.settings.threads.member_paused_title": "การใช้เอเจนต์ของคุณถูกหยุดชั่วคราว",
  "at_home.settings.threads.member_paused_hint":
    "ผู้ดูแลสเปซตั้งขีดจำกัดเครดิตรายเดือนของคุณเป็น 0 คุณส่งข้อความต่อได้ แต่เอเจนต์จะไม่ตอบคุณจนกว่าผู้ดูแลจะเพิ่มให้",
  "at_home.settings.threads.billing_notice.member_limit":
    "คุณใช้เครดิตครบขีดจำกัดรายเดือนในสเปซนี้แล้ว เอเจนต์จึงไม่ตอบคุณ ผู้ดูแลสเปซเพิ่มขีดจำกัดได้",
  "at_home.settings.threads.credits_stop.member_paused": "การใช้เอเจนต์ของคุณในสเปซนี้ถูกหยุดชั่วคราว",
  "at_home.settings.computers.auto_allow_section": "เพื่อนร่วมทีม AI",
  "at_home.settings.computers.auto_allow_off_hint":
    "เอเจนต์จะถามคุณในการสนทนาก่อนเขียนไฟล์ เรียกใช้คำสั่ง หรือใช้แอปบนคอมพิวเตอร์เครื่องนี้",
  "at_home.settings.computers.auto_allow_on_hint":
    "เอเจนต์เขียนไฟล์ เรียกใช้คำสั่ง และใช้แอปบนคอมพิวเตอร์เครื่องนี้โดยไม่ถาม ในทุกการสนทนา",
  "at_home.settings.computers.auto_allow_confirm_title": "ให้เอเจนต์ควบคุม {name} โดยไม่ถามใช่ไหม",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "เอเจนต์ในการสนทนาตัวต่อตัวทั้งหมดของคุณจะอ่านและเขียนไฟล์ รวมถึงเรียกใช้คำสั่งได้โดยไม่แสดงการ์ดอนุมัติ คุณปิดได้ทุกเมื่อ",
  "at_home.settings.connectors.approval.title": "ใช้บัญชี {title} ของคุณใช่ไหม",
  "at_home.settings.connectors.approval.group_hint":
    "หมายเหตุ: “อนุญาตในกลุ่มนี้เสมอ” ให้ทุกคนในกลุ่มนี้ (รวมผู้ที่เข้าร่วมภายหลัง) ให้เอเจนต์ใช้บัญชีนี้ได้ การใช้แต่ละครั้งยังต้องให้คุณอนุมัติ และเลิกทำได้ใน การตั้งค่า → ตัวเชื่อมต่อ",
  "at_home.settings.connectors.approval.agent_hint":
    "{creator} สร้าง {agent} สิ่งที่เอเจนต์อ่านจึงอาจเห็นได้โดย {creator} และผู้ใช้คนอื่นของเอเจนต์นี้ การใช้แต่ละครั้งยังต้องให้คุณอนุมัติ และเลิกทำได้ใน การตั้งค่า → ตัวเชื่อมต่อ",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "สมาชิกอื่นสร้าง {agent} สิ่งที่เอเจนต์อ่านจึงอาจเห็นได้โดยผู้สร้างและผู้ใช้คนอื่นของเอเจนต์นี้ การใช้แต่ละครั้งยังต้องให้คุณอนุมัติ และเลิกทำได้ใน การตั้งค่า → ตัวเชื่อมต่อ",
  "at_home.settings.connectors.card.connect_hint_group":
    "เอเจนต์ต้องใช้บัญชี {title} ของคุณเพื่อทำต่อ การเชื่อมต่อที่นี่อนุญาตให้ใช้ใน {group} ด้วย ทุกคนในกลุ่มนี้ให้เอเจนต์ใช้ได้ และการใช้แต่ละครั้งต้องให้คุณอนุมัติ เปลี่ยนได้ใน การตั้งค่า → ตัวเชื่อมต่อ",
  "at_home.settings.billing.credits_history_description":
    "ตรวจดูการให้เครดิต การปรับยอด และค่าใช้จ่ายของเอเจนต์ทุกรายการในสเปซนี้",
  "at_home.desktop.my_computer.access_hint": "{name} · หากปิด เอเจนต์จะเข้าถึงคอมพิวเตอร์เครื่องนี้ไม่ได้",
};
