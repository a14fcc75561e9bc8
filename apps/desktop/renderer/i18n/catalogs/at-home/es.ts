/*
 * Supplies the Spanish wording for texts about credit limits on agents, what agents may do on a
 * computer, and approval for using a connected account. It is plain data with no logic: a text is
 * found by its key, and the names in braces are filled in afterwards. The keys follow English,
 * since AtHomeTranslation picks from PageTranslation those that englishAtHome also has. A new text
 * therefore starts in the English catalog, and the type annotation makes the compiler check this
 * object against the result. Where the reader is addressed, it is as tú, so a line in the usted
 * form would stand out.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * Names in braces and the words plural, one and other are message syntax and stay untranslated. In
 * approval.slots the # prints the number, so a count of 1 gives "Añade 1 agente" and 3 gives
 * "Añade 3 agentes". In the budget hint, blank and 0 are opposites: blank means no limit, 0 pauses
 * the agent. The limit hint offers {date} as a way out, while the paused hint names only an
 * administrator's raise, because a monthly reset does not lift a limit of 0. The last key begins
 * with at_home, so PageTextKey, which drops keys beginning with desktop, keeps it.
 */
export const spanishAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint": "Escribe 0 para pausar el uso de agentes de este miembro.",
  "at_home.agent-marketplace.approval.slots":
    "Añade {count, plural, one {# agente} other {# agentes}}",
  "at_home.settings.account.preferences.language_hint": "Solo se aplica a este equipo.",
  "at_home.settings.agents.directory_cloud_agents": "Compañeros de IA",
  "at_home.settings.agents.directory_new_agent_hint": "En Orvane o en otro programa",
  "at_home.settings.agents.profile_runtime_cloud": "Compañero de IA",
  "at_home.settings.agents.page_pill_cloud": "IA",
  "at_home.settings.agents.field_monthly_budget_hint": "Escribe 0 para pausar este agente.",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "Escribe un número de créditos; si lo guardas en blanco, no hay límite. 0 pausa este agente.",
  "at_home.settings.agents.create.runtime_cloud": "En el propio Orvane",
  "at_home.settings.agents.create.runtime_cloud_hint": "Disponible siempre que Orvane esté abierto",
  "at_home.settings.threads.member_limit_hint":
    "Puedes seguir enviando mensajes, pero los agentes no te responderán hasta que tu límite se reinicie el {date} o un administrador lo aumente.",
  "at_home.settings.threads.member_paused_title": "Tu uso de agentes está en pausa",
  "at_home.settings.threads.member_paused_hint":
    "Un administrador ha fijado tu límite mensual de créditos en 0. Puedes seguir enviando mensajes, pero los agentes no te responderán hasta que lo aumente.",
  "at_home.settings.threads.billing_notice.member_limit":
    "Has alcanzado tu límite mensual de créditos en este espacio, así que los agentes no te responden. Un administrador del espacio puede aumentarlo.",
  "at_home.settings.threads.credits_stop.member_paused":
    "Tu uso de agentes está en pausa en este espacio.",
  "at_home.settings.computers.auto_allow_section": "Compañeros de IA",
  "at_home.settings.computers.auto_allow_off_hint":
    "Los agentes te preguntan en la conversación antes de escribir archivos, ejecutar comandos o usar una aplicación en este equipo.",
  "at_home.settings.computers.auto_allow_on_hint":
    "Los agentes escriben archivos, ejecutan comandos y usan aplicaciones en este equipo sin preguntar, en todas las conversaciones.",
  "at_home.settings.computers.auto_allow_confirm_title":
    "¿Permitir que los agentes manejen {name} sin preguntar?",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "Los agentes de todas tus conversaciones individuales podrán leer y escribir archivos y ejecutar comandos sin mostrar una tarjeta de aprobación. Puedes desactivarlo en cualquier momento.",
  "at_home.settings.connectors.approval.title": "¿Usar tu cuenta de {title}?",
  "at_home.settings.connectors.approval.group_hint":
    "Nota: «Permitir siempre en este grupo» deja que todos los de este grupo (también quienes se unan después) hagan que los agentes usen esta cuenta; cada uso sigue necesitando tu aprobación y puedes deshacerlo en Configuración → Conectores.",
  "at_home.settings.connectors.approval.agent_hint":
    "{creator} creó {agent}, así que lo que lea puede verlo {creator} y otros usuarios de este agente; cada uso sigue necesitando tu aprobación y puedes deshacerlo en Configuración → Conectores.",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "Otro miembro creó {agent}, así que lo que lea pueden verlo su creador y otros usuarios de este agente; cada uso sigue necesitando tu aprobación y puedes deshacerlo en Configuración → Conectores.",
  "at_home.settings.connectors.card.connect_hint_group":
    "El agente necesita tu cuenta de {title} para continuar. Conectarla aquí también la permite en {group}: todos los de este grupo pueden hacer que los agentes la usen, y cada uso necesita tu aprobación. Puedes cambiarlo en Configuración → Conectores.",
  "at_home.settings.billing.credits_history_description":
    "Revisa cada asignación, ajuste y cargo de agentes de este espacio.",
  "at_home.desktop.my_computer.access_hint":
    "{name} · Si lo desactivas, los agentes no podrán acceder a este equipo.",
};
