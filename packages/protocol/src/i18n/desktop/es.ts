/*
 * Maps message ids to their Spanish texts and has no logic of its own. The object enters
 * desktopCatalogs under "es", beside the other languages, so that one id leads to the same message
 * in whichever catalog is picked. Names in braces are places for values that come in later, and
 * two of the schedule texts also choose their wording by a number. The texts speak to the reader
 * as "tú", which new ones need to follow to sound like the rest.
 */
import type { DesktopTranslation } from "./en.ts";

/**
 * The annotation has the compiler hold this object against the type from en.ts. Names in braces,
 * such as {version}, stay untranslated because values are matched to them by name; they may move
 * within the sentence. In "desktop.schedule.at" an hour of 1 gives "a la {time}" and 15 gives "a
 * las {time}". "desktop.schedule.daily" has no preposition before its {time}, so it needs such a
 * phrase there: "Cada día a las 15:00". In "desktop.schedule.monthly" a count of 1 begins with "El
 * día", 2 with "Los días". The space that ends "desktop.inbox.draft_prefix" keeps it apart from
 * what follows.
 */
export const spanish: DesktopTranslation = {
  "desktop.about.changelog": "Novedades",
  "desktop.about.check_failed": "No se pudieron buscar actualizaciones.",
  "desktop.about.check_updates": "Buscar actualizaciones",
  "desktop.about.checking": "Buscando actualizaciones…",
  "desktop.about.current_tag": "Actual",
  "desktop.about.install_update": "Reiniciar para actualizar ({version})",
  "desktop.about.new_tag": "Nueva",
  "desktop.about.new_version": "Orvane {version} está disponible",
  "desktop.about.retry": "Intentar de nuevo",
  "desktop.about.title": "Acerca de y actualizaciones",
  "desktop.about.up_to_date": "Orvane está actualizado.",
  "desktop.about.update_failed": "La actualización falló.",
  "desktop.about.version": "Versión {version}",
  "desktop.account.delete_body":
    "Se cerrará tu sesión. Tu cuenta, tus conversaciones con agentes y tus cuentas conectadas se eliminan al momento y no se pueden recuperar. Los mensajes que enviaste en espacios compartidos se conservan. Un grupo privado en el que solo quedas tú, pero en el que también escribieron otras personas, pasa a quien es propietario del espacio, con todos sus mensajes.",
  "desktop.account.delete_hint":
    "Cierra tu cuenta de Orvane y la sesión. Sus datos se eliminan al momento.",
  "desktop.accounts.here": "En este equipo",
  "desktop.accounts.join": "Unirse a otro espacio…",
  "desktop.accounts.join_body":
    "Pega la invitación que recibiste. Sin ella, inicias sesión en este equipo con otro nombre.",
  "desktop.accounts.join_title": "Unirse a otro espacio",
  "desktop.accounts.link_hint":
    "Un enlace abre tu cuenta allí, una sola vez y en el plazo de una semana. Quien lo tenga puede entrar, así que no lo compartas. Uno nuevo lo reemplaza.",
  "desktop.accounts.link_make": "Crear enlace",
  "desktop.accounts.link_title": "Iniciar sesión en otro equipo",
  "desktop.accounts.other_title": "Esta conversación es de tu cuenta {name}",
  "desktop.accounts.sign_out_body": "Hasta que vuelvas, no te llegará nada de allí.",
  "desktop.accounts.sign_out_forgotten":
    "Lo que viste allí se elimina de este equipo. Para volver necesitas un enlace de acceso: crea uno antes en Configuración → Seguridad o pídelo a quien administra el servicio.",
  "desktop.accounts.sign_out_keep": "Guardar en este equipo la forma de volver",
  "desktop.accounts.sign_out_kept":
    "Tu cuenta espera en la página de inicio de sesión, con todo lo que escribiste: se abre con un clic. Cualquiera que use este equipo podría hacerlo, así que no la guardes en uno que no sea tuyo.",
  "desktop.accounts.sign_out_title": "¿Cerrar sesión en {place}?",
  "desktop.accounts.sign_out_unsent":
    "Parte de lo que escribiste no se ha enviado. Si cierras la sesión, se eliminará de este equipo.",
  "desktop.accounts.sign_out_waits":
    "Parte de lo que escribiste no se ha enviado. Esperará en este equipo hasta que vuelvas.",
  "desktop.accounts.signed_out": "Sesión cerrada",
  "desktop.accounts.switch": "Cambiar a esta cuenta",
  "desktop.agent.delete_log_body": "El agente olvidará para siempre lo que contiene.",
  "desktop.agent.file_changed":
    "Este archivo ha cambiado desde que empezaste. Al guardar, se reemplaza lo que dice ahora.",
  "desktop.agents.archive_hint":
    "Un agente archivado no responde a nadie. Sus datos se conservan y puedes restaurarlo.",
  "desktop.agents.default_level": "Predeterminado",
  "desktop.agents.most_made":
    "Has creado tantos agentes como puede tener aquí una persona. Archiva uno para añadir otro.",
  "desktop.agents.restore_hint": "Restaura este agente y volverá a responder.",
  "desktop.agents.until_a_model":
    "Esto cuenta en cuanto responda un modelo. Hasta entonces, las respuestas están escritas de antemano.",
  "desktop.artifact.rerun": "Ejecutar de nuevo",
  "desktop.artifact.stopped":
    "Este archivo usaba demasiada memoria o dejó de responder, así que se detuvo.",
  "desktop.bootstrap.kernel_unreachable":
    "No se puede conectar con el núcleo de Orvane. Reinstala Orvane o contacta con soporte.",
  "desktop.card.stopped":
    "Este contenido usó demasiada memoria o dejó de responder, así que se detuvo.",
  "desktop.guest.interrupts": "Este contenido no dejaba de interrumpirte, así que se detuvo.",
  "desktop.card.timeline_current": "En curso",
  "desktop.card.timeline_done": "Hecho",
  "desktop.card.timeline_upcoming": "Pendiente",
  "desktop.card.tool_server": "servidor de herramientas",
  "desktop.card.unsupported_body":
    "Esta versión aún no puede mostrar esta tarjeta. Gestiónala en orvane.app desde el navegador, o actualiza la aplicación y vuelve a mirar.",
  "desktop.card.unsupported_title": "Gestiónalo en la web",
  "desktop.chat.agent_writing": "Escribiendo una respuesta…",
  "desktop.chat.search": "Buscar mensajes",
  "desktop.chat.unsent_banner": "Algunos mensajes no se enviaron",
  "desktop.composer.attachment_ready": "Listo para enviar",
  "desktop.composer.back_here": "volver aquí",
  "desktop.composer.cancel_reply": "Cancelar respuesta",
  "desktop.composer.jump_to_message": "Ir al mensaje original",
  "desktop.composer.mention_all_hint": "Avisar a todo el grupo",
  "desktop.composer.mention_button": "Mencionar (@)",
  "desktop.composer.mention_menu": "Mencionar a un agente o miembro",
  "desktop.composer.pasted_badge": "PASTED",
  "desktop.composer.preview_file": "Vista previa de {name}",
  "desktop.composer.remove_quote": "Quitar cita",
  "desktop.composer.replying_to": "Respondiendo a {name}:",
  "desktop.composer.speech_language_current": "Idioma de reconocimiento: {language}",
  "desktop.computer.badge": "Este Mac",
  "desktop.computer.computer_use_hint":
    "Necesita los permisos de Accesibilidad y Grabación de pantalla.",
  "desktop.computer.computer_use_title": "Permitir el uso del equipo",
  "desktop.computer.confirm_connect": "Conectar este equipo",
  "desktop.computer.connect": "Conectar este equipo",
  "desktop.computer.connect_hint":
    "Permite que los agentes de tus espacios trabajen en este equipo.",
  "desktop.computer.connect_title": "Conectar este espacio",
  "desktop.computer.controlling": "{operator} está usando {app}",
  "desktop.computer.description":
    "Al iniciar sesión en Orvane para escritorio, los agentes en la nube pueden acceder a tu equipo desde todos los espacios.",
  "desktop.computer.disconnect": "Desconectar este equipo",
  "desktop.computer.host_unavailable": "Orvane Host no responde. Inténtalo de nuevo en un momento.",
  "desktop.computer.in_use":
    "Reasigna los agentes de Orvane de este equipo antes de desconectarlo.",
  "desktop.computer.keep_awake_ac_hint":
    "Las tareas y los comandos activos ya evitan el reposo. Actívalo para que el equipo siga despierto con corriente, incluso inactivo y bloqueado, y se pueda acceder a distancia.",
  "desktop.computer.keep_awake_ac_title": "Mantener despierto con el adaptador de corriente",
  "desktop.computer.linked": "Conectado",
  "desktop.computer.not_linked": "Sin conectar",
  "desktop.computer.permission_accessibility": "Accesibilidad",
  "desktop.computer.permission_granted": "Permitido",
  "desktop.computer.permission_open": "Activar en Ajustes del Sistema",
  "desktop.computer.permission_screen_recording": "Grabación de pantalla",
  "desktop.computer.permissions_title": "Permisos del sistema",
  "desktop.computer.power_title": "Energía y reposo",
  "desktop.computer.risky_command": "Incluye borrado de archivos o privilegios elevados",
  "desktop.computer.space_connect_hint":
    "Conecta este equipo para alojar agentes locales como Claude Code o Codex en este espacio.",
  "desktop.computer.stop_hint":
    "Para detenerlo, haz clic en Detener en el panel de Orvane Host, abajo a la derecha de la pantalla",
  "desktop.computer.title": "Este equipo",
  "desktop.computer.unconfirmed": "Sin confirmar",
  "desktop.conversation.agent_info": "Acerca de este agente",
  "desktop.conversation.details": "Detalles",
  "desktop.conversation.empty_hint": "Escribe un mensaje, suelta archivos o usa la voz.",
  "desktop.conversation.empty_hint_typed": "Escribe un mensaje o suelta archivos.",
  "desktop.conversation.empty_title": "Empieza una conversación con {name}",
  "desktop.conversation.files_go":
    "También se eliminan sus archivos. Guarda antes los que aún necesites.",
  "desktop.conversation.render_failed": "Esta conversación tuvo un problema.",
  "desktop.conversation.search_placeholder": "Buscar en esta conversación",
  "desktop.conversation.select": "Selecciona una conversación",
  "desktop.conversation.stop": "Detener",
  "desktop.conversation.waiting_for_answer": "Espera tu respuesta",
  "desktop.conversation.waiting_for_decision": "Espera tu decisión en la tarjeta de arriba",
  "desktop.conversation.waiting_for_person": "Espera la respuesta de {name}",
  "desktop.conversation.waiting_in_group": "Espera una respuesta",
  "desktop.conversation.step_failed": "Ha fallado",
  "desktop.conversation.step_stopped": "Detenido",
  "desktop.credits.free_daily_hit": "Los créditos gratuitos de hoy se han agotado.",
  "desktop.credits.member_budget_hit": "Has usado tus créditos mensuales en este espacio.",
  "desktop.credits.member_budget_low": "Te quedan pocos créditos mensuales en este espacio.",
  "desktop.credits.past_due": "El último pago falló. Actualiza el método de pago para continuar.",
  "desktop.credits.stop_hint":
    "Consigue más créditos o mejora tu plan y haz clic en Continuar para reanudar la tarea del agente.",
  "desktop.credits.stop_hint_named":
    "Consigue más créditos o mejora tu plan y haz clic en Continuar para que {name} termine la tarea actual.",
  "desktop.credits.stop_resumed": "Vuelve a haber créditos. El agente continúa.",
  "desktop.credits.stop_title": "Los créditos se han agotado. El agente ha pausado su respuesta",
  "desktop.credits.trial_ending": "Tu prueba termina pronto.",
  "desktop.credits.upgrade_pro": "Mejorar a Pro",
  "desktop.credits.workspace_depleted": "A este espacio no le quedan créditos.",
  "desktop.credits.workspace_low": "A este espacio le quedan pocos créditos.",
  "desktop.diagnostics.crash_account": "Continuar como {name} ({place})",
  "desktop.diagnostics.crash_body":
    "Esta ventana tuvo un error inesperado. Vuelve a cargarla para continuar.",
  "desktop.diagnostics.crash_sign_out": "Cerrar sesión en {place}",
  "desktop.diagnostics.crash_title": "Algo ha ido mal",
  "desktop.diagnostics.export_failed_body":
    "No se pudo escribir el archivo. Prueba otra ubicación.",
  "desktop.diagnostics.export_failed_title": "No se pudo exportar el diagnóstico",
  "desktop.diagnostics.reload": "Volver a cargar",
  "desktop.diagnostics.save_title": "Exportar diagnóstico",
  "desktop.error.account_changed": "Tu cuenta ha cambiado. Inténtalo de nuevo.",
  "desktop.error.already_run":
    "Esta tarea ya se ejecutó todas las veces previstas. Elige «Ejecutar ahora» para repetirla.",
  "desktop.error.already_running":
    "Esta tarea ya está en marcha, o espera tu respuesta en su conversación.",
  "desktop.error.disk_full": "El disco está lleno. Libera espacio e inténtalo de nuevo.",
  "desktop.error.file_lost":
    "Uno de sus archivos se perdió antes de enviarse. Copia el texto, elimina este mensaje y adjunta el archivo de nuevo.",
  "desktop.error.file_unreadable":
    "Ya no se puede leer un archivo. Devuélvelo a su sitio o elígelo de nuevo.",
  "desktop.error.generic": "Algo ha ido mal. Inténtalo de nuevo.",
  "desktop.error.offline": "No se puede conectar. Revisa la red e inténtalo de nuevo.",
  "desktop.error.reauth_required": "Tu sesión ha caducado. Vuelve a iniciarla.",
  "desktop.error.sent_elsewhere":
    "Enviaste otro texto en su lugar desde otro equipo. Vuelve a intentarlo para enviar también este, o elimina este mensaje.",
  "desktop.error.service_full":
    "El servicio se ha quedado sin espacio. Avisa a quien lo administra.",
  "desktop.error.signed_out": "Has cerrado la sesión. Vuelve a iniciarla.",
  "desktop.error.timeout": "Ha tardado demasiado. Inténtalo de nuevo.",
  "desktop.error.too_many_requests":
    "Todavía está en espera demasiado de lo que pediste. Inténtalo de nuevo cuando termine una parte.",
  "desktop.forward.description":
    "Elige una conversación para añadir «{name}» a su cuadro de mensaje.",
  "desktop.forward.search_placeholder": "Buscar agentes, grupos o miembros…",
  "desktop.forward.sent_to_composer": "Añadido al cuadro de mensaje de {target}",
  "desktop.forward.title": "Reenviar a una conversación",
  "desktop.group.last_body":
    "Eres la última persona de este grupo. Si te vas, nadie podrá abrirlo, así que se eliminará con todos sus mensajes.",
  "desktop.group.last_title": "¿Eliminar «{name}»?",
  "desktop.group.leave_body":
    "Ya no podrás leerlo. Para volver, alguien del grupo tiene que añadirte.",
  "desktop.group.leave_title": "¿Salir de «{name}»?",
  "desktop.host_confirm.cancel": "Cancelar",
  "desktop.host_confirm.computer_use": "Permitir también el uso del equipo",
  "desktop.host_confirm.confirm": "Confirmar",
  "desktop.host_confirm.confirm_detail":
    "Este equipo ya está conectado a este espacio, quizá por una configuración anterior. Confírmalo para que Orvane gestione la conexión y la restablezca si se corta; las acciones sin aprobar te pedirán confirmación antes.\n\nSi cancelas, sigue conectado. Para desconectarlo, ve a Configuración › Equipos locales.",
  "desktop.host_confirm.confirm_message":
    "¿Confirmar la conexión de este equipo con «{workspace}» en {site}?",
  "desktop.host_confirm.connect": "Conectar",
  "desktop.host_confirm.detail":
    "Una vez conectado, los agentes pueden ayudarte con archivos y aplicaciones de este Mac cuando lo pidas.\n\nLas acciones sin aprobar te pedirán confirmación antes. Desconéctalo cuando quieras en Configuración › Equipos locales.",
  "desktop.host_confirm.detail_here":
    "Una vez conectado, los agentes pueden trabajar con archivos y ejecutar programas en este equipo cuando lo pidas. Cada agente tiene su propia carpeta, dentro de «Orvane» en tu carpeta personal.\n\nLas acciones sin aprobar te pedirán confirmación antes. Desconéctalo cuando quieras en Configuración › Equipos del espacio.",
  "desktop.host_confirm.detail_shared":
    "Una vez conectado, puedes llevar agentes de este equipo a ese espacio. Trabajan aquí, cada uno en su propia carpeta, para ti y para los miembros de los grupos a los que los añadas. Los agentes de ese espacio también pueden pedirte leer y cambiar archivos y ejecutar comandos aquí, cuando hablas a solas con ellos.\n\nTodos te preguntan en este equipo antes de actuar, y nadie más puede responder por ti. Los archivos se quedan aquí salvo que se envíen. Desconéctalo cuando quieras en Configuración › Equipos del espacio.",
  "desktop.host_confirm.message": "¿Conectar este equipo con «{workspace}» en {site}?",
  "desktop.host_confirm.message_here": "¿Conectar este equipo con «{workspace}»?",
  "desktop.host_confirm.title": "Conectar este equipo",
  "desktop.identity.copy_id": "Copiar ID",
  "desktop.identity.guest": "Invitado",
  "desktop.inbox.all_read": "No hay actividad sin leer",
  "desktop.inbox.draft_prefix": "Borrador: ",
  "desktop.inbox.open_new_window": "Abrir en una ventana nueva",
  "desktop.invite.expired": "Esta invitación ha caducado.",
  "desktop.invite.local_hint":
    "El enlace solo funciona en este equipo: {workspace} se guarda aquí, no en un servidor.",
  "desktop.invite.revoked": "Esta invitación se ha revocado.",
  "desktop.invite.used_up": "Ya se han unido todas las personas que permite esta invitación.",
  "desktop.legacy.replaced_body":
    "La versión nueva la ha sustituido y conserva tu sesión, tus equipos locales y tus ajustes. Puedes recuperarla de la Papelera si la necesitas.",
  "desktop.legacy.replaced_title": "La versión anterior de Orvane está en la Papelera",
  "desktop.link.opened_behind": "La página se abre en tu navegador, quizá detrás de esta ventana.",
  "desktop.link.question": "¿Abrir {site} en el navegador?",
  "desktop.markdown.code_save": "Guardar código",
  "desktop.markdown.diagram": "Diagrama",
  "desktop.markdown.diagram_failed": "Este diagrama no se puede dibujar.",
  "desktop.markdown.diagram_streaming": "Dibujando el diagrama…",
  "desktop.markdown.full_screen": "Pantalla completa",
  "desktop.markdown.table_save": "Guardar tabla",
  "desktop.media.copy": "Copiar",
  "desktop.media.download": "Descargar",
  "desktop.media.forward": "Reenviar",
  "desktop.media.image_failed": "No se pudo cargar la imagen",
  "desktop.media.next": "Siguiente",
  "desktop.media.original_loaded": "Original",
  "desktop.media.pause": "Pausar",
  "desktop.media.play": "Reproducir",
  "desktop.media.previous": "Anterior",
  "desktop.media.retry": "Haz clic para reintentar",
  "desktop.media.seek": "Buscar posición",
  "desktop.media.show_outside": "Mostrar imagen de {host}",
  "desktop.media.speed": "Velocidad de reproducción",
  "desktop.media.view_original": "Ver original",
  "desktop.media.view_original_sized": "Ver original ({size})",
  "desktop.media.viewer_label": "Visor multimedia",
  "desktop.members.privacy_hint":
    "Los miembros comparten los agentes de este espacio: todos pueden hablar con ellos y ver lo que recuerdan. Lo que hablas a solas con un agente no lo puede leer ningún otro miembro.",
  "desktop.menu.about": "Acerca de {name}",
  "desktop.menu.actual_size": "Tamaño real",
  "desktop.menu.add_to_dictionary": "Añadir al diccionario",
  "desktop.menu.back": "Atrás",
  "desktop.menu.bring_all_to_front": "Traer todo al frente",
  "desktop.menu.check_updates": "Buscar actualizaciones…",
  "desktop.menu.close_window": "Cerrar ventana",
  "desktop.menu.command_palette": "Paleta de comandos…",
  "desktop.menu.copy": "Copiar",
  "desktop.menu.copy_image": "Copiar imagen",
  "desktop.menu.copy_link": "Copiar enlace",
  "desktop.menu.cut": "Cortar",
  "desktop.menu.edit": "Edición",
  "desktop.menu.export_diagnostics": "Exportar diagnóstico…",
  "desktop.menu.file": "Archivo",
  "desktop.menu.find": "Buscar",
  "desktop.menu.find_in_conversation": "Buscar en la conversación…",
  "desktop.menu.find_next": "Buscar siguiente",
  "desktop.menu.find_previous": "Buscar anterior",
  "desktop.menu.force_reload": "Forzar recarga",
  "desktop.menu.forward": "Adelante",
  "desktop.menu.go": "Ir",
  "desktop.menu.help": "Ayuda",
  "desktop.menu.hide": "Ocultar {name}",
  "desktop.menu.hide_others": "Ocultar otros",
  "desktop.menu.look_up": "Consultar «{text}»",
  "desktop.menu.minimize": "Minimizar",
  "desktop.menu.new": "Nuevo…",
  "desktop.menu.next_conversation": "Conversación siguiente",
  "desktop.menu.next_unread": "Siguiente conversación sin leer",
  "desktop.menu.no_guesses": "Sin sugerencias",
  "desktop.menu.paste": "Pegar",
  "desktop.menu.paste_match_style": "Pegar con el mismo estilo",
  "desktop.menu.previous_conversation": "Conversación anterior",
  "desktop.menu.previous_unread": "Conversación anterior sin leer",
  "desktop.menu.quick_ask": "Quick Ask",
  "desktop.menu.quit": "Salir de {name}",
  "desktop.menu.redo": "Rehacer",
  "desktop.menu.reload": "Volver a cargar",
  "desktop.menu.search_messages": "Buscar en todos los mensajes…",
  "desktop.menu.select_all": "Seleccionar todo",
  "desktop.menu.services": "Servicios",
  "desktop.menu.settings": "Configuración…",
  "desktop.menu.show_all": "Mostrar todo",
  "desktop.menu.toggle_full_screen": "Activar o desactivar pantalla completa",
  "desktop.menu.toggle_sidebar": "Mostrar u ocultar la lista de conversaciones",
  "desktop.menu.undo": "Deshacer",
  "desktop.menu.view": "Visualización",
  "desktop.menu.website": "Sitio web de Orvane",
  "desktop.menu.window": "Ventana",
  "desktop.menu.zoom": "Zoom",
  "desktop.menu.zoom_in": "Acercar",
  "desktop.menu.zoom_out": "Alejar",
  "desktop.message.actions": "Acciones del mensaje",
  "desktop.message.agent_writing_named": "{name} está preparando una respuesta…",
  "desktop.message.attachment_3d": "Modelo 3D · {size}",
  "desktop.message.attachment_svg": "Imagen vectorial · {size}",
  "desktop.message.attachment_web": "Página web interactiva · {size}",
  "desktop.message.copy": "Copiar",
  "desktop.message.going": "Yendo al mensaje…",
  "desktop.message.list": "Mensajes",
  "desktop.message.open_thread": "Responder en un hilo",
  "desktop.message.open_thread_window": "Abrir hilo en una ventana nueva",
  "desktop.message.quote": "Citar",
  "desktop.message.react": "Añadir reacción",
  "desktop.message.render_failed": "No se pudo mostrar este contenido.",
  "desktop.message.reply": "Responder",
  "desktop.message.reveal_in_finder": "Mostrar en el Finder",
  "desktop.message.reveal_in_folder": "Mostrar en la carpeta",
  "desktop.message.row": "{name}: {text}",
  "desktop.message.file": "Archivo: {name}",
  "desktop.message.sending": "Enviando",
  "desktop.message.waiting": "Espera a que el servicio tenga espacio",
  "desktop.models.at_service":
    "Quien gestiona el servicio de este espacio puede dar a los agentes un modelo o una clave nueva: en models.json, en la carpeta del servicio.",
  "desktop.models.found": "Los agentes piensan con {model}.",
  "desktop.models.lend": "Conectar un modelo",
  "desktop.models.missing":
    "No se ha encontrado ningún modelo. Conecta uno o inicia un programa de modelos en este equipo.",
  "desktop.models.scripted": "Respuestas escritas",
  "desktop.models.title": "Un modelo para los agentes",
  "desktop.models.trouble_empty":
    "{server} responde, pero no ofrece ningún modelo. Revisa su dirección: muchas terminan en /v1.",
  "desktop.models.trouble_insecure":
    "{server} no se usa: fuera de este equipo, las direcciones tienen que empezar por https://.",
  "desktop.models.trouble_no_address":
    "{server} no tiene una dirección válida. Debe parecerse a https://models.example/v1.",
  "desktop.models.trouble_refused_key": "{server} no acepta su clave. Conéctalo de nuevo con otra.",
  "desktop.models.trouble_unreachable":
    "{server} no responde. Si tienes conexión, revisa su dirección y si está en marcha.",
  "desktop.models.trouble_unreadable":
    "No se puede leer models.json. Puede que falte una coma, una comilla o un corchete.",
  "desktop.models.until_then": "Sin un modelo, las respuestas están escritas de antemano",
  "desktop.my_computer.access_hint":
    "{name} · Si lo desactivas, los agentes en la nube no podrán acceder a este equipo.",
  "desktop.my_computer.access_off": "Acceso desactivado",
  "desktop.my_computer.access_title": "Permitir el acceso a este equipo",
  "desktop.my_computer.connecting": "Conectando",
  "desktop.my_computer.description":
    "Los agentes pueden trabajar en este equipo en cada espacio al que lo conectes.",
  "desktop.my_computer.disabled": "Desactivado",
  "desktop.my_computer.disconnected": "Sin conectar",
  "desktop.my_computer.grant_all": "Todo en este equipo",
  "desktop.my_computer.grant_accounts": "Saber qué cuentas has conectado",
  "desktop.my_computer.grant_take_back": "Retirar",
  "desktop.my_computer.grants_title": "Permitido sin preguntar, por conversación",
  "desktop.my_computer.deeds_title": "Hecho aquí con tu permiso",
  "desktop.my_computer.files_stay":
    "Lo que los agentes recibieron o crearon aquí se queda en la carpeta «Orvane» de tu carpeta personal.",
  "desktop.notification.many": "{count} conversaciones con mensajes nuevos",
  "desktop.notification.mentioned": "[Te ha mencionado] {preview}",
  "desktop.notification.moved":
    "Ahora está en «{folder}». Lo habías guardado donde Orvane no conserva nada por mucho tiempo.",
  "desktop.notification.question": "Tiene una pregunta y espera tu respuesta.",
  "desktop.palette.agent_profile": "Perfil del agente: {name}",
  "desktop.palette.all_shortcuts": "Todos los atajos",
  "desktop.palette.current": "Actual",
  "desktop.palette.group_commands": "Comandos",
  "desktop.palette.group_other": "Otros",
  "desktop.palette.group_recent": "Chats recientes",
  "desktop.palette.hit": "{name}, {number} de {count}",
  "desktop.palette.key_choose": "Elegir",
  "desktop.palette.key_new": "Crear",
  "desktop.palette.key_open": "Abrir",
  "desktop.palette.key_search": "Buscar mensajes",
  "desktop.palette.kind_direct": "Directo",
  "desktop.palette.members_words": "personas compañeros equipo invitar",
  "desktop.palette.models_words": "modelos clave API IA servidor",
  "desktop.palette.new_placeholder": "Tema nuevo con un agente, o crear…",
  "desktop.palette.new_topic_with": "Tema nuevo ({name})",
  "desktop.palette.no_results": "Nada se llama «{query}»",
  "desktop.palette.no_results_hint":
    "Solo se buscó en los nombres de chats, temas, páginas y comandos.",
  "desktop.palette.placeholder": "Ve a un chat o página, o ejecuta un comando…",
  "desktop.palette.preferences_words": "tema oscuro claro apariencia idioma",
  "desktop.palette.scheduled_words": "tareas programadas recordatorios",
  "desktop.palette.search_messages_for": "Buscar «{query}» en los mensajes",
  "desktop.palette.settings_words": "perfil cuenta",
  "desktop.palette.title": "Paleta de comandos",
  "desktop.preview.back_to_thread": "Volver al hilo",
  "desktop.preview.close": "Cerrar vista previa",
  "desktop.preview.copied": "Copiado",
  "desktop.preview.copy_all": "Copiar todo",
  "desktop.preview.copy_failed": "No se pudo copiar",
  "desktop.preview.fallback_empty": "Este archivo está vacío.",
  "desktop.preview.fallback_missing": "Este archivo ya no está en este equipo.",
  "desktop.preview.fallback_title": "No hay vista previa en Orvane",
  "desktop.preview.fallback_too_large":
    "Este archivo es demasiado grande para verlo en Orvane. Ábrelo en tu aplicación predeterminada o guarda una copia.",
  "desktop.preview.fallback_unsupported":
    "Este formato de archivo no tiene vista previa. Ábrelo en tu aplicación predeterminada o guarda una copia.",
  "desktop.preview.fallback_no_3d":
    "Este equipo no puede dibujar en 3D aquí. Abre el modelo en tu aplicación predeterminada o guarda una copia.",
  "desktop.preview.forward": "Reenviar…",
  "desktop.preview.load_outside": "Cargarlos",
  "desktop.preview.more_actions": "Más acciones",
  "desktop.preview.newer": "Hay una versión más reciente.",
  "desktop.preview.open_default_app": "Abrir en la aplicación predeterminada",
  "desktop.preview.open_in_browser": "Abrir en el navegador",
  "desktop.preview.outside":
    "Esta página usa archivos de la web. Si los cargas, quien los guarda sabrá que la abriste.",
  "desktop.preview.refresh": "Actualizar",
  "desktop.preview.run": "Ejecutar",
  "desktop.preview.save_as": "Guardar como…",
  "desktop.preview.show_newer": "Mostrarla",
  "desktop.preview.source": "Código fuente",
  "desktop.preview.unwrap_lines": "Desactivar el ajuste de línea",
  "desktop.preview.view_rendered": "Ver resultado",
  "desktop.preview.view_source": "Ver código fuente",
  "desktop.preview.wrap_lines": "Ajustar líneas",
  "desktop.quick_ask.answered": "{name} ha respondido. Pulsa Intro para leerlo.",
  "desktop.quick_ask.open": "Abrir",
  "desktop.quick_ask.placeholder":
    "Haz una pregunta rápida a {name} (Intro para enviar, Esc para ocultar)…",
  "desktop.quick_ask.sent": "Enviado a {name}. Preparando una respuesta…",
  "desktop.quick_ask.shortcut_hint": "Mostrar u ocultar desde cualquier lugar: {shortcut}",
  "desktop.schedule.at": "{hour, plural, =1 {a la {time}} other {a las {time}}}",
  "desktop.schedule.daily": "Cada día {time}",
  "desktop.schedule.hourly": "Cada hora",
  "desktop.schedule.hours": "Cada {hours} horas",
  "desktop.schedule.minute": "Cada minuto",
  "desktop.schedule.minutes": "Cada {minutes} minutos",
  "desktop.schedule.missed": "No se ejecutó: {when}",
  "desktop.schedule.month_end": "El último día de cada mes {time}",
  "desktop.schedule.monthly":
    "{count, plural, =1 {El día} other {Los días}} {day} de cada mes {time}",
  "desktop.schedule.weekdays": "De lunes a viernes {time}",
  "desktop.schedule.weekly": "Cada {day} {time}",
  "desktop.schedule.yearly": "Cada año el {date} {time}",
  "desktop.search.close": "Cerrar búsqueda",
  "desktop.search.hint": "Busca en los mensajes guardados en este equipo, incluso sin conexión.",
  "desktop.search.hit": "{sender}: {snippet}",
  "desktop.search.more":
    "Solo se muestran las primeras {count} coincidencias. Añade una palabra para acotarlas.",
  "desktop.search.no_results": "Ningún mensaje coincide",
  "desktop.search.prompt": "Escribe una palabra o frase para buscar.",
  "desktop.search.searching": "Buscando…",
  "desktop.settings.all_shortcuts": "Ver todos los atajos de teclado",
  "desktop.settings.connectors_on_web":
    "Por ahora, conecta las cuentas en Orvane en la web; aparecerán aquí cuando estén conectadas.",
  "desktop.settings.devices_unavailable":
    "Ahora no se pueden mostrar los dispositivos con sesión iniciada. Tras un día con la sesión abierta, vuelve a iniciarla para verlos.",
  "desktop.settings.language_restart_hint":
    "Algunos textos del sistema, como los de sus cuadros de archivos, cambian la próxima vez que abras Orvane.",
  "desktop.settings.language_system": "Sistema",
  "desktop.settings.other_shortcuts_hint":
    "Los demás atajos de la aplicación no se cambian aquí. En macOS, cámbialos por el nombre del menú en Ajustes del Sistema › Teclado › Atajos de teclado › Atajos de apps.",
  "desktop.settings.quick_ask_change": "Cambiar",
  "desktop.settings.quick_ask_conflict":
    "Otra aplicación usa {keys}, así que no hace nada. Cámbialo por otra combinación.",
  "desktop.settings.quick_ask_hint":
    "Abre la ventana flotante desde cualquier aplicación y haz una pregunta rápida a un agente.",
  "desktop.settings.quick_ask_key": "Atajo de Quick Ask: haz clic y pulsa una combinación nueva",
  "desktop.settings.quick_ask_recording": "Pulsa una combinación nueva…",
  "desktop.settings.quick_ask_reserved":
    "{keys} es un atajo habitual. Prueba otra combinación o pulsa esc para conservar {current}.",
  "desktop.settings.quick_ask_taken":
    "Otra aplicación usa {keys}. Prueba otra combinación o pulsa esc para conservar {current}.",
  "desktop.settings.quick_ask_toggle": "Activar el atajo de Quick Ask",
  "desktop.settings.quick_ask_types_character":
    "{keys} impediría escribir ese carácter en todas las aplicaciones. Prueba otra combinación o pulsa esc para conservar {current}.",
  "desktop.settings.quick_ask_unavailable":
    "Este escritorio no cede {keys} a Orvane: puede que lo use otra aplicación o que el escritorio no ofrezca atajos globales.",
  "desktop.settings.shortcuts": "Atajos de teclado",
  "desktop.settings.theme_hint": "Solo se aplica a este equipo.",
  "desktop.setup.access_off":
    "El acceso a este equipo está desactivado, así que los agentes no pueden usarlo.",
  "desktop.setup.allow_control": "Permitir el control de este Mac",
  "desktop.setup.connect": "Conectar este Mac",
  "desktop.setup.connecting": "Conectando este Mac…",
  "desktop.setup.control_off": "Este Mac está conectado, pero el agente aún no puede controlarlo.",
  "desktop.setup.hint_computer":
    "Hacen falta las aplicaciones y los archivos de tu Mac. Conecta este Mac a este espacio; las acciones sin aprobar te pedirán confirmación antes.",
  "desktop.setup.hint_files":
    "Hacen falta los archivos y programas de tu equipo. Conéctalo a este espacio; las acciones sin aprobar te pedirán confirmación antes.",
  "desktop.setup.host_unavailable": "Orvane Host no responde en este Mac.",
  "desktop.setup.open_settings": "Abrir Ajustes del Sistema",
  "desktop.setup.permissions_missing": "Aún falta el permiso en Ajustes del Sistema: {items}",
  "desktop.setup.reconnect": "Volver a conectar",
  "desktop.setup.this_mac": "este Mac",
  "desktop.shell.left_words":
    "Algo que escribiste no se llegó a enviar: habías perdido el acceso a esa conversación.",
  "desktop.shell.left_words_action": "Ver texto",
  "desktop.shell.left_words_hint":
    "Solo está en este equipo. Copia lo que aún necesites y después elimínalo.",
  "desktop.shell.no_space":
    "Ya no perteneces a ningún espacio en {host}. Para volver, abre un enlace de invitación nuevo.",
  "desktop.shell.offline":
    "Estás sin conexión. Puedes leer los mensajes y borradores guardados en este equipo.",
  "desktop.shell.reauth_action": "Volver a iniciar sesión",
  "desktop.shell.reauth_message":
    "Tu sesión ha caducado. Vuelve a iniciarla para continuar; los mensajes sin enviar se conservan.",
  "desktop.shell.reauth_service":
    "Tu sesión en {host} ha caducado. Crea un enlace de acceso en Configuración → Seguridad en otro de tus equipos o pídelo a quien administra el servicio; los mensajes sin enviar se conservan.",
  "desktop.shell.service_newer":
    "{host} usa una versión más nueva de Orvane. Actualiza esta aplicación para continuar.",
  "desktop.shell.service_older":
    "{host} usa una versión anterior de Orvane y hay que actualizarla antes de continuar.",
  "desktop.shell.service_unclear":
    "{host} da respuestas sin sentido. Orvane lo vuelve a intentar cada medio minuto y guarda mientras tanto lo que escribas.",
  "desktop.shell.service_untrusted":
    "El certificado de {host} ha caducado o este ordenador no confía en él. Habla con quien administra el servicio. Orvane lo vuelve a intentar cada medio minuto y guarda mientras tanto lo que escribas.",
  "desktop.shell.store_emptied":
    "No se pudo leer ninguno de tus mensajes del archivo de datos. Tu cuenta, tus espacios y tus compañeros siguen aquí. El archivo se ha guardado como {path}",
  "desktop.shell.store_repaired":
    "Una parte de tus datos estaba dañada y se ha reparado. Mensajes que faltan: {messages}. El archivo dañado se ha guardado como {path}",
  "desktop.shell.update_available":
    "Orvane {version} está disponible. Haz clic para ver las novedades.",
  "desktop.shell.update_downloading": "Descargando la actualización… {percent}%",
  "desktop.shell.update_failed": "La actualización falló. Haz clic para intentarlo de nuevo.",
  "desktop.shortcuts.back_forward": "Atrás / Adelante",
  "desktop.shortcuts.command_palette": "Salto rápido",
  "desktop.shortcuts.customize_hint":
    "Para cambiar una tecla: Ajustes del Sistema › Teclado › Atajos de teclado › Atajos de apps, por el nombre del menú",
  "desktop.shortcuts.description":
    "Los atajos de la aplicación también están en la barra de menús y puedes buscarlos desde el menú Ayuda.",
  "desktop.shortcuts.enter_list": "Ir a los mensajes",
  "desktop.shortcuts.find_in_conversation": "Buscar en la conversación",
  "desktop.shortcuts.group_common": "Básicos",
  "desktop.shortcuts.group_composer": "Cuadro de mensaje",
  "desktop.shortcuts.group_global":
    "En cualquier momento (también con la aplicación en segundo plano)",
  "desktop.shortcuts.group_message": "Con un mensaje elegido",
  "desktop.shortcuts.group_switch": "Cambiar",
  "desktop.shortcuts.mention": "Elegir a quién mencionar con @",
  "desktop.shortcuts.mention_skip": "Pasar una mención",
  "desktop.shortcuts.message_back": "Volver al cuadro de mensaje",
  "desktop.shortcuts.message_copy": "Copiar el mensaje entero",
  "desktop.shortcuts.message_enter": "Entrar en el mensaje",
  "desktop.shortcuts.message_move": "Mensaje anterior / siguiente",
  "desktop.shortcuts.message_quote": "Citar",
  "desktop.shortcuts.message_react": "Añadir reacción",
  "desktop.shortcuts.message_reply": "Responder",
  "desktop.shortcuts.message_thread": "Responder en un hilo",
  "desktop.shortcuts.new": "Nuevo",
  "desktop.shortcuts.new_line": "Línea nueva",
  "desktop.shortcuts.previous_next_conversation": "Chat anterior / siguiente",
  "desktop.shortcuts.quick_ask": "Mostrar u ocultar Quick Ask",
  "desktop.shortcuts.search_messages": "Buscar en todos los mensajes",
  "desktop.shortcuts.send": "Enviar",
  "desktop.shortcuts.switch_space": "Cambiar de espacio",
  "desktop.shortcuts.title": "Atajos de teclado",
  "desktop.sign.continue_browser": "Iniciar sesión con el navegador",
  "desktop.sign.copy_address": "Copiar dirección",
  "desktop.sign.signed_out_of":
    "Se cerró la sesión de este equipo en {host} desde otro. Para volver, introduce abajo un enlace de acceso.",
  "desktop.sign.try_again": "Intentar de nuevo",
  "desktop.sign.waiting_body":
    "La página de inicio de sesión se ha abierto allí, quizá detrás de esta ventana. Si no es así, copia su dirección en cualquier navegador de este equipo.",
  "desktop.sign.waiting_title": "Continúa en tu navegador",
  "desktop.sign.signs_in": "Esto no es una invitación: inicia sesión como {email}.",
  "desktop.sign.whose_service":
    "Esto lleva a {host}. Quien lo administra puede leer lo que escribas allí.",
  "desktop.startup.changing_body": "Puede tardar unos minutos. No cierres Orvane.",
  "desktop.startup.changing_title": "Preparando tus datos…",
  "desktop.startup.disk_full": "El disco está lleno. Libera espacio y vuelve a abrir Orvane.",
  "desktop.startup.failed_body":
    "Algunos componentes de la aplicación no se cargaron. Reinstala Orvane.",
  "desktop.startup.failed_title": "Orvane no puede iniciarse",
  "desktop.startup.in_use": "Orvane ya está usando esta carpeta: {path}",
  "desktop.startup.newer_data":
    "Una versión más reciente de Orvane usó tus datos. Actualiza Orvane para abrirlos.",
  "desktop.startup.no_browser": "Chromium no se inició. Dice: {reason}",
  "desktop.startup.not_writable":
    "Orvane no puede escribir en {path}. Consigue acceso a esta carpeta y vuelve a abrir Orvane.",
  "desktop.startup.repairing_body":
    "Tus datos estaban dañados y Orvane está recuperando todo lo que aún se puede leer. Puede tardar unos minutos. No lo cierres.",
  "desktop.startup.repairing_title": "Reparando tus datos…",
  "desktop.startup.stopped_body":
    "Un error lo detuvo dos veces seguidas. Lo que escribiste se ha conservado. Vuelve a abrir Orvane.",
  "desktop.startup.stopped_title": "Orvane ha tenido que cerrarse",
  "desktop.state.done_hint": "No hay actividad sin leer ni aprobaciones pendientes.",
  "desktop.state.done_title": "Todo al día",
  "desktop.state.empty_hint": "Elige un agente o empieza un chat grupal para trabajar en equipo.",
  "desktop.state.empty_title": "Aún no hay mensajes",
  "desktop.state.failed_hint":
    "Inténtalo más tarde. Lo que ya está guardado en este equipo no se ve afectado.",
  "desktop.state.failed_title": "Algo ha ido mal al cargar",
  "desktop.state.gone_hint":
    "Puede que la conversación, el agente o el enlace se haya archivado o eliminado.",
  "desktop.state.gone_title": "Este contenido ya no existe o no tienes acceso",
  "desktop.state.no_results_hint":
    "Solo se busca en las conversaciones y los mensajes guardados en este equipo. Prueba otra palabra.",
  "desktop.state.no_results_title": "Sin coincidencias",
  "desktop.state.offline_hint": "Revisa la conexión de red e inténtalo de nuevo.",
  "desktop.state.offline_title": "No se puede conectar a la red",
  "desktop.tray.computer_settings": "Configuración de equipos locales…",
  "desktop.tray.open": "Abrir Orvane",
  "desktop.tray.space_status": "{workspace}: {state}",
  "desktop.tray.state_connecting": "Conectando…",
  "desktop.tray.state_error": "No se puede conectar",
  "desktop.tray.state_linked": "Conectado",
  "desktop.turn_error.agent_gone": "Este agente ya no está aquí, así que la respuesta se detuvo.",
  "desktop.turn_error.asker_gone":
    "Quien pidió esto ya no participa aquí, así que la respuesta se detuvo.",
  "desktop.turn_error.computer_gone":
    "El equipo en el que trabajaba se ha desconectado. Elige uno en su perfil.",
  "desktop.turn_error.maybe_done":
    "Se interrumpió a la mitad, y puede que se haya hecho. Compruébalo antes de volver a intentarlo.",
  "desktop.turn_error.model_cut_short":
    "La respuesta era demasiado larga y se ha cortado. Pide el resto y seguirá desde aquí.",
  "desktop.turn_error.model_endless":
    "La respuesta no llegaba a su fin. Pide menos de una vez o elige otro modelo en el perfil de este agente.",
  "desktop.turn_error.model_failed":
    "El servidor del modelo ha fallado antes de terminar la respuesta. Inténtalo de nuevo o elige otro modelo en el perfil de este agente.",
  "desktop.turn_error.model_key_refused":
    "El servidor del modelo no acepta su clave. Quien lo conectó puede hacerlo de nuevo con otra.",
  "desktop.turn_error.model_missing":
    "El modelo de este agente ya no está. Elige otro en su perfil.",
  "desktop.turn_error.model_offline":
    "No hay red, así que no se puede acceder al modelo. Inténtalo de nuevo cuando la haya.",
  "desktop.turn_error.model_refused":
    "El servidor del modelo ha rechazado esta pregunta. Hazla de otra manera o elige otro modelo en el perfil de este agente.",
  "desktop.turn_error.model_resting":
    "El límite del modelo está agotado por ahora. Puede tardar horas en volver a responder.",
  "desktop.turn_error.model_silent":
    "El modelo se ha quedado en silencio, así que la respuesta se ha detenido.",
  "desktop.turn_error.model_unreachable":
    "El modelo no responde. Puede que no tengas conexión o que su programa o servidor no esté en marcha.",
  "desktop.turn_error.model_used_up":
    "El servicio del modelo no tiene saldo. Recárgalo allí o conecta un modelo con otra clave.",
  "desktop.turn_error.unanswered": "No se ha hecho: nadie lo confirmó.",
  "desktop.turn_error.unsaid":
    "Lo que hizo está hecho. Después se interrumpió, así que faltan sus palabras finales.",
  "desktop.ui.resize_hint": "Arrastra para cambiar el tamaño. Haz doble clic para restablecerlo.",
  "desktop.ui.select_placeholder": "Elegir…",
  "desktop.unsaved.body": "Todavía no se ha guardado.",
  "desktop.unsaved.discard": "Descartar",
  "desktop.unsaved.keep": "Seguir escribiendo",
  "desktop.unsaved.title": "¿Descartar lo que has escrito?",
  "desktop.update.all_changelog": "Historial de cambios completo",
  "desktop.update.card_fallback": "Descargada y lista. Mira las novedades antes de reiniciar.",
  "desktop.update.card_title": "Orvane {version} está listo",
  "desktop.update.default_note": "Incluye mejoras de rendimiento y correcciones de errores.",
  "desktop.update.download_in_background": "Descargar en segundo plano",
  "desktop.update.downloading_hint":
    "Puedes cerrar esta ventana y seguir trabajando. Te avisaremos cuando esté lista.",
  "desktop.update.feed_expired":
    "Orvane lleva mucho tiempo sin recibir información válida sobre actualizaciones y podría haber versiones nuevas retenidas. Comprueba la fecha de este equipo o descarga la última versión del fabricante.",
  "desktop.update.later": "Más tarde",
  "desktop.update.no_feed":
    "Esta copia no busca actualizaciones por sí misma. Consigue las versiones nuevas donde la obtuviste.",
  "desktop.update.overlay_body":
    "Verificando la firma de la aplicación y reemplazando archivos. Suele tardar entre 20 y 50 segundos y Orvane se abrirá solo; no lo abras a mano.",
  "desktop.update.overlay_close": "Ocultar",
  "desktop.update.overlay_stalled_body":
    "La instalación terminó o no pudo reiniciar sola. Haz clic abajo para abrir Orvane.",
  "desktop.update.overlay_title": "Actualizando a Orvane {version}",
  "desktop.update.ready_hint":
    "Lista para instalar. Tus conversaciones, borradores y equipo conectado se conservan.",
  "desktop.update.restart_later": "Reiniciar más tarde",
  "desktop.update.restart_now": "Reiniciar y actualizar",
  "desktop.update.stale_hint":
    "Esta actualización lleva unos días lista. Reinicia cuando te venga bien, o se instalará sola la próxima vez que salgas por completo de Orvane.",
  "desktop.update.update_now": "Actualizar ahora",
  "desktop.update.whats_new": "Novedades",
  "desktop.voice.listening": "Escuchando…",
  "desktop.voice.no_microphone":
    "No se ha encontrado ningún micrófono. Conecta uno o sigue escribiendo.",
  "desktop.voice.open_settings": "Abrir Ajustes del Sistema",
  "desktop.voice.permission_denied":
    "Se denegó el acceso al micrófono. Permítelo en Ajustes del Sistema o sigue escribiendo.",
  "desktop.voice.try_again": "Intentar de nuevo",
  "desktop.workspace.delete_body":
    "Se elimina todo lo que personas y agentes han escrito aquí, junto con los agentes, su memoria y sus tareas programadas, para todos los miembros, no solo para ti. No se puede deshacer.",
};
