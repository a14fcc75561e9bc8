/*
 * Holds the Spanish wording that teammates use when they answer without a model, as one flat table
 * from key to text. spoken.ts files it under "es", and say looks a key up there and hands it to
 * translate with the values for the placeholders. Control also runs the other way: saidIn reads
 * entries of this table to recognise what a person typed, so rewording such an entry changes what
 * is understood as well as what is shown. The table keeps no state and needs no order of calls,
 * and its type import is erased at run time.
 */
import type { Spoken } from "./english.ts";

/**
 * Keys and placeholder names are fixed and only the words around them may change: stepText builds
 * "step." plus the tool name, so "step.read_file" serves the tool read_file. In entries that
 * saidIn reads, "|" separates alternatives. "GRACIAS!" equals the first part of "thanks.words",
 * since case, accents and punctuation are ignored, but "gracias Milo" equals none. Such phrases
 * must stay within 100 characters and hold no placeholders, because saidIn passes no values. In
 * "tool.connected", a count of 1 gives "una herramienta" and 3 gives "3 herramientas". Backtick
 * texts keep their line breaks and any indentation, so their lines start at the margin.
 */
export const spanish: Spoken = {
  "ask.help": "¿Qué se puede hacer aquí?",
  "ask.plan": "Planifica nuestra semana de lanzamiento",
  "ask.reminder": "Recuérdame cada lunes a las 9:00 enviar las novedades",
  "ask.announcement": "Escribe el anuncio de nuestro lanzamiento",
  "ask.brief": "Resúmelo en una página para el equipo",
  "ask.slides": "Prepara diapositivas para la reunión del lunes",
  "ask.week": "¿Cómo fue la semana de lanzamiento?",
  "ask.spreadsheet": "Pon los números en una hoja de cálculo",
  "ask.price": "¿Y si cambiáramos el precio?",
  "ask.page": "Crea una página web para el lanzamiento",
  "ask.code": "Escribe en TypeScript una función que reintente",
  "ask.folder": "¿Qué hay en mi carpeta personal?",
  "ask.tools": "¿Qué herramientas tienes?",
  "ask.computer": "Conecta mi equipo",
  "ask.teammate": "Necesito un compañero nuevo",
  "ask.ways": "¿Dónde está cada cosa aquí?",
  "ask.model": "¿Cómo conecto un modelo?",

  "guide.tagline": "Sabe dónde está todo",
  "guide.description":
    "Tu puerta de entrada. Pregunta qué se puede hacer aquí o quién es la persona indicada. No pierde de vista planes ni recordatorios.",
  "guide.greeting": "Hola, {name}. ¿Qué quieres conseguir?",
  "writer.tagline": "Lo dice con la mitad de palabras",
  "writer.description":
    "Anuncios, resúmenes, diapositivas, correos incómodos. Trae un borrador y llévate algo que la gente lee hasta el final.",
  "writer.greeting": "Pega lo que tengas, {name}. Vale en borrador.",
  "analyst.tagline": "Encuentra el número que zanja la cuestión",
  "analyst.description":
    "Convierte una pregunta en un número, y un número en una decisión. Hace hojas de cálculo que siguen funcionando cuando él ya no está.",
  "analyst.greeting": "¿Qué harías distinto si supieras el número, {name}?",
  "engineer.tagline": "Entrega primero la versión pequeña",
  "engineer.description":
    "Código, páginas, scripts y una opinión sincera sobre lo que fallará. Pregunta antes de tocar nada tuyo.",
  "engineer.greeting": "¿Qué debería existir y no existe, {name}?",

  "tab.featured": "Destacados",
  "tab.work": "Trabajo",
  "tab.writing": "Escritura",
  "tab.learning": "Aprendizaje",

  "offer.researcher": "Lee diez páginas y te dice cuál importa",
  "offer.host": "Prepara reuniones y anota lo que se decidió",
  "offer.support": "Atiende a cada cliente como si fuera el primero del día",
  "offer.editor": "Recorta un tercio de cada texto y conserva la mejor frase",
  "offer.translator": "Lo dice en su idioma, como lo dirían ellos",
  "offer.tutor": "Explica con ejemplos, de uno en uno",
  "offer.launch-team": "June lleva el plan, Bo las palabras y Pax a quienes responden",
  "offer.launch-team.name": "Equipo de lanzamiento",

  "first.workspace": "Espacio de {name}",
  "first.team": "{name} y su equipo",
  "first.welcome_title": "Bienvenida",
  "first.welcome": `Hola, {name}. Te damos la bienvenida a tu espacio.

Tu equipo ya está dentro. **Wren** escribe, **Milo** hace números, **Ines** construye, y yo sé dónde está todo. Escríbenos como escribirías a un colega.

Te han dejado una semana de su trabajo para que la mires: un informe, una página, un resumen y un grupo donde lo comentan. Todo es inventado, así que pulsa lo que quieras.

Cuando quieras algo tuyo, escríbelo abajo.`,
  "first.words_go":
    "Por cierto: en este equipo ya hay un modelo conectado, y pensamos con él. Lo que nos escribes va a {place}.",
  "first.welcome_space": `Hola, {name}. Este es un espacio aparte: no contiene nada de tus otros espacios y aún no ha pasado nada.

**Wren** escribe, **Milo** hace números, **Ines** construye, y yo sé dónde está todo. Escríbenos como escribirías a un colega, o invita a tu gente en *Miembros*.`,
  "first.ask_spreadsheet": "¿Me lo das en una hoja de cálculo?",
  "first.page_title": "Una página para el lanzamiento",
  "first.ask_page": "¿Puedes crear una página para el lanzamiento? Algo sencillo.",
  "first.brief_title": "El lanzamiento en una página",
  "first.ask_brief": "El equipo necesita el lanzamiento en una página. ¿Puedes?",
  "group.odd":
    "La página ya está abierta para los diez primeros equipos. A dos les extrañó lo mismo: no se ve quién prometió qué.",
  "group.idea":
    "Entonces el nombre va primero. *«Ines: página abierta, lunes»* en vez de *«Página abierta (Ines)»*. La gente busca a la gente.",
  "group.changed": "Cambiado. Cuatro minutos.",
  "group.back": "Y los dos equipos volvieron en menos de una hora. Muestra pequeña, buena señal.",
  "group.thursday": `Entonces, el jueves.

| | Antes | Después |
| --- | ---: | ---: |
| Equipos que volvieron | 4 | **9** |
| Preguntas a soporte | 11 | **2** |`,
  "group.cup": "Y esto es para quien encuentre la próxima cosa rara.",
  "group.yours":
    "{name}, este grupo también es tuyo. Escribe **@** y un nombre, y te responderá. O pregunta sin más: «{question}». Hablará quien lo sepa.",

  "hello.words": "hola|buenas|buenos días|buenas tardes|buenas noches",
  "hello.guide": "¡Hola, {name}! Qué bien que estés aquí.",
  "hello.writer": "Hola, {name}. ¿Qué decimos, y a quién?",
  "hello.analyst":
    "Hola, {name}. Pregúntame cómo fue la semana de lanzamiento. Tengo ganas de contarlo.",
  "hello.engineer": "Hola, {name}. ¿Algo roto o algo nuevo?",
  "hello.general": "Hola, {name}. ¿Qué hacemos primero?",
  "thanks.words": "gracias|muchas gracias|mil gracias|genial|perfecto",
  "thanks.guide": "Cuando quieras. Para eso estoy.",
  "thanks.writer": "De nada. Envíalo antes de volver a cambiarlo.",
  "thanks.analyst": "Con gusto. Dime qué decides; me gusta ver cómo acaba.",
  "thanks.engineer": "Claro. Avisa si se rompe.",
  "thanks.general": "De nada.",
  "other.again": "Sin un modelo, puedo hacer esto:",
  "other.in_group":
    "Escribe una de estas cosas aquí, o púlsalas en una conversación a solas. Empieza en [mi perfil]({link}).",
  "other.sample": "Esto es un ejemplo, escrito de antemano. Con un modelo, trabajo en lo tuyo.",
  "other.decided": "**{choice}.** Decidido, entonces.",
  "other.alone": "Eso necesita un sí solo tuyo. Pídemelo otra vez en una conversación a solas.",

  help: "Muchas cosas, {name}. **Wren** escribe, **Milo** hace números, **Ines** construye y **Orvane** sabe dónde está todo. Sin un modelo, nuestras respuestas están escritas de antemano, para mostrarte cómo es trabajar aquí:",
  plan: `Cinco días, una cosa al día. Cada línea lleva un nombre, así nadie tiene que preguntar.

| Día | Qué | Quién |
| --- | --- | --- |
| Lunes | Diez equipos lo prueban | Ines |
| Martes | Preguntarles qué les estorbó | Tú |
| Miércoles | Arreglar solo lo que todos mencionan | Ines |
| Jueves | Anunciarlo, a las nueve | Wren |
| Viernes | Mirar un número y decidir lo siguiente | Milo |

Si un día se retrasa, mueve el resto con él. **El jueves solo es jueves si hubo miércoles.**`,
  teammate: "Conozco a alguien. **Sol** lee diez páginas y te dice cuál importa. ¿La traigo?",
  "way.invite_here":
    "Pulsa **Invitar** debajo de la lista de conversaciones y copia el enlace. Este espacio se guarda en este equipo, así que el enlace solo funciona en este equipo.",
  "way.invite_service":
    "Pulsa **Invitar** debajo de la lista de conversaciones y copia el enlace. Puede unirse quien lo tenga.",
  "way.looks":
    "El tema y el idioma están en [Preferencias](/app?settings=preferences), y **Acercar**, en el menú Visualización, lo agranda todo.",
  "way.search":
    "La búsqueda que hay encima de la lista de conversaciones encuentra conversaciones y páginas por su nombre, y mensajes por sus palabras.",
  "way.accounts":
    "Las cuentas de otros servicios se conectan en [Conectores](/app?settings=connectors).",
  "way.computers_here":
    "Lo que los agentes pueden hacer en este equipo se decide en [Mi equipo](/app?settings=my-computer).",
  "way.computers_service":
    "Los equipos se conectan en [Equipos del espacio](/app?settings=computers).",
  "way.agents": "Hay más agentes en el [Catálogo de agentes](/app/agent-marketplace).",
  "way.profile":
    "Cada agente tiene un perfil con su modelo, sus instrucciones, su memoria y su límite mensual.",
  "way.mention": "En un grupo, escribe **@** y un nombre, y responderá ese agente.",
  "way.scripted_here":
    "Seguimos un guion: te mostramos cómo es trabajar aquí, sin ningún servicio detrás. Danos un modelo y pensaremos por nuestra cuenta. Todo lo que escribes se queda en este equipo, salvo que conectes un servicio y nos pidas usarlo.",
  "way.scripted_service":
    "Seguimos un guion: te mostramos cómo es trabajar aquí. Quien gestiona el servicio de este espacio puede darnos un modelo, y entonces pensaremos por nuestra cuenta.",

  week: `**Fue el jueves.** El boletín salió a las nueve, y a mediodía los registros se habían duplicado. Casi dos de cada cinco vinieron de ahí.

Yo enviaría también el próximo en jueves y dejaría el resto de la semana como está. (Son números de muestra, para que veas cómo informo.)`,
  "week.launch": "Semana de lanzamiento",
  "week.sign_ups": "Registros",
  "week.paid": "De prueba a pago",
  "week.reply": "Primera respuesta",
  "week.seconds": "42 s",
  "week.by_day": "Registros por día",
  "week.source": "Origen",
  "week.share": "Proporción",
  "week.newsletter": "Boletín",
  "week.search": "Buscadores",
  "week.direct": "Directo",
  "week.partners": "Socios",
  "week.day": "Día",
  "week.week": "Semana",
  spreadsheet:
    "Aquí tienes: una hoja, un gráfico. Las proporciones y el total son fórmulas: ábrela en tu programa de hojas de cálculo, cambia cualquier día y lo demás se ajusta.",
  price: `**{best} es lo que más ingresa**, y cualquier precio entre {from} y {to} es casi igual de bueno. Así que elige el más fácil de decir.

{table}

Mueve el precio de abajo para ver los demás. También son números de muestra: fíate más de la forma de una curva así que de su altura.`,
  "price.price": "Precio",
  "price.customers": "Clientes",
  "price.revenue": "Ingresos",
  "price.revenue_month": "Ingresos al mes",
  "price.price_month": "Precio al mes, en dólares",
  "price.by_price": "Ingresos según el precio",
  "price.choose": "Elegir {price}",

  code: `Esto lo hace, sin ninguna biblioteca:

{code}

Úsalo solo para cosas que se puedan hacer dos veces sin riesgo. Leer lo es; **cobrar con una tarjeta no**, salvo que cada intento lleve la misma clave.`,
  page: "Hecho. Es un solo archivo, sin nada que instalar: ábrelo aquí mismo, marca algo y dime qué es lo primero que te molesta.",
  "page.title": "Página de lanzamiento",
  "page.step_file": "Todo en un solo archivo",
  "page.step_phone": "Cabe en la pantalla de un teléfono",
  "page.step_keys": "Funciona solo con el teclado",
  "page.heading": "Tu semana, en una página.",
  "page.text": "Lo que se prometió, quién y para cuándo. Nada que configurar, nada que aprender.",
  "page.button": "Mantenme al tanto",
  "page.pressed": "Nos vemos el jueves",
  "page.list": "Esta semana",
  "page.first": "Diez equipos lo prueban",
  "page.second": "Arreglar lo que todos mencionan",
  "page.third": "Abrirlo para todos",

  announcement: `Aquí tienes una primera versión. Dice qué cambia para la gente y luego le da una sola cosa que hacer.

> **Tu semana ya cabe en una página.**
>
> Desde hoy, todo lo que se ha prometido en tu equipo está en un solo lugar, con un nombre y un día al lado. No hay nada que configurar. Ábrela, y la reunión del lunes durará la mitad.
>
> **Échale un vistazo →**

Dos notas:

1. He omitido *cómo* funciona. La gente pregunta cuando le importa.
2. Si tus lectores ya te conocen, quita el párrafo del medio. Se sostiene igual.`,
  brief:
    "Una página, como prometí. La última línea es la importante: tiene que llevar el nombre de alguien antes de que la envíes.",
  "brief.title": "Resumen del lanzamiento",
  "brief.subtitle": "Una página, para que la lea todo el mundo",
  "brief.text": `# Qué cambia

Desde el jueves, cada equipo ve su semana en una página: **qué se prometió, quién y para cuándo.**

# Cómo sabremos que ha funcionado

- Diez equipos la abren tres días de la primera semana.
- La reunión del lunes acaba antes que el café.
- Nadie pregunta dónde quedó la lista antigua.

# Quién hace qué

| Qué | Quién | Cuándo |
| --- | --- | --- |
| La página está abierta para diez equipos | Ines | Lunes |
| Anuncio | Wren | Miércoles |
| Llega a todos | Ines | Jueves |
| Lo que aprendimos, en un gráfico | Milo | Viernes |

# Quién decide

{name}. Si el miércoles por la tarde no está claro, esperamos un día.`,
  slides:
    "Cuatro diapositivas. Querrás añadir una quinta; prueba sin ella. Cada una dice lo suyo en el título, para que la gente te mire a ti y no a la pared.",
  "slides.subtitle": "Qué ocurre y quién lo hace posible",
  "slides.first": `Primero diez equipos; el jueves, todos
Lunes: diez equipos que dijeron que sí
Miércoles: leemos lo que escribieron y arreglamos lo único que todos mencionan
Jueves, a las nueve: todos`,
  "slides.second": `Paramos si la reunión del lunes se alarga
La página tiene que ahorrar tiempo desde el primer día
Si no lo hace, esperamos una semana, y nadie tiene que disculparse`,
  "slides.third": `Lo que necesitamos hoy
Un nombre para atender las preguntas del jueves
Un sí, o el motivo de un no`,

  "computer.at_service":
    "Este espacio está en un servicio, y yo trabajo allí. Conecta tu equipo en la configuración, en *Equipos del espacio*: los programas de agentes que tengas en él pueden unirse, y los agentes que piensan con un modelo pueden pedirte usarlo cuando hablas a solas con ellos.",
  "computer.connected":
    "Este equipo está conectado. Los programas de agentes que tengas en él pueden unirse: mira en *Catálogo de agentes*, en *Agentes locales*.",
  "computer.connect":
    "Entonces vamos a conectarlo. Tú decides qué puedo tocar, y puedes retirarlo cuando quieras.",
  "computer.missing": "Para eso tendría que acceder a tu equipo.",
  "computer.folder":
    "Eso ocurre en tu equipo, así que necesito tu sí. Miro los nombres que hay en tu carpeta personal y no abro nada.",

  "done.here": "**{name}** ya está aquí. [Saluda]({link})",
  "done.allowed": "Ya lo permitiste antes, así que no he vuelto a preguntar.",
  "done.off": "El acceso a este equipo está desactivado, así que lo he dejado.",
  "done.found": "Esto es lo que he encontrado.",
  "done.failed": "No he podido mirarlo: {reason}.",
  "done.refused": "De acuerdo, lo dejo. No ha cambiado nada.",
  "done.silent": "He terminado, y no tengo nada que añadir.",
  "done.unanswered": "Nadie lo ha confirmado, así que no lo he hecho: {title}",
  "done.by_colleague": "{name} ya lo ha hecho, así que no lo he repetido: {title}",
  "done.colleague_failed":
    "**{name}** no ha podido hacerlo. [Pídele que lo intente de nuevo]({link})",
  "done.again": "Bien, {title} vuelve a estar conectado. Esto es lo que querías:",

  "made.too_large":
    "Esto es demasiado grande para adjuntarlo. Lo encontrarás en mi carpeta: {names}",
  "made.left":
    "En mi carpeta hay otros archivos nuevos que no he adjuntado. Dime el nombre del que quieras.",
  "trouble.kept": "Lo que dijo su programa al respecto se guarda en {computer}.",

  "used.gone": "Tu cuenta de {title} se desconectó entretanto, así que no ha pasado nada.",
  "used.reconnect": "{title} ya no me reconoce. Vuelve a conectarlo y seguiré desde aquí.",
  "used.access":
    "{title} dice que esta cuenta no puede hacer eso. Puedes darle más acceso y lo intentaré de nuevo.",
  "used.changed":
    "{title} ha cambiado lo que hace esta herramienta desde que te pregunté, así que no la he usado. Vuelve a mirarlo, por favor.",
  "used.unreachable":
    "{title} no responde ahora mismo, así que no ha pasado nada. Pídemelo otra vez más tarde.",
  "used.interrupted":
    "{title} no llegó a responder, así que no sé si se hizo. Compruébalo allí antes de volver a pedírmelo.",
  "used.too_large":
    "{title} ha enviado más de lo que puedo leer. Aun así, puede que haya hecho lo que pediste.",
  "used.failed": "{title} no ha podido hacerlo: {reason}",
  "used.cut_off":
    "Me interrumpí mientras {title} estaba trabajando, así que no sé si se hizo. Compruébalo allí antes de volver a pedírmelo.",
  "used.refused": "{title} dice que no ha funcionado:",
  "used.answered": "Hecho. Esto es lo que ha respondido {title}:",
  "used.done": "Hecho. {title} no tenía nada que añadir.",
  "used.beyond": "Hecho: {title}.",
  "used.beyond_failed": "No se ha hecho: {title}. {reason}.",
  "used.left_group": "Ya no estás en {group}",

  "step.about": "{step}: {about}",
  "step.make_document": "Crear un documento",
  "step.make_sheet": "Crear una hoja de cálculo",
  "step.make_slides": "Crear diapositivas",
  "step.make_page": "Crear una página",
  "step.show_card": "Mostrar una tarjeta",
  "step.ask_to_connect": "Pedir una conexión",
  "step.ask_for_account": "Pedir una cuenta",
  "step.propose_colleague": "Proponer un compañero",
  "step.use_account_tool": "Usar una herramienta conectada",
  "step.hand_to_teammates": "Pasar el trabajo a compañeros",
  "step.list_tasks": "Ver las tareas programadas",
  "step.change_task": "Cambiar una tarea programada",
  "step.schedule_task": "Programar una tarea",
  "step.search_messages": "Buscar en los mensajes",
  "step.read_attachment": "Leer un adjunto",
  "step.remember": "Anotar en la memoria",
  "step.recall": "Consultar la memoria",
  "step.post_in_group": "Escribir en el grupo",
  "step.run_command": "Ejecutar un comando",
  "step.read_file": "Leer un archivo",
  "step.write_file": "Escribir un archivo",

  "tool.server": "servidor de herramientas",
  "tool.new": "Podré usarlo en cuanto lo conectes. Verás adónde lleva y qué pide.",
  "tool.refused": "No puedo conectarlo. {reason}.",
  "tool.more": `{title} necesita algo más para eso: **{missing}**. Escríbelo así:

{example}`,
  "tool.use": "Para eso usaría `{tool}`.",
  "tool.none":
    "Todavía ninguna. Conecta un servicio que uses y podré trabajar con sus herramientas. Te pregunto antes de cada una.",
  "tool.list": `Estas son las herramientas para las que te pido permiso:

{list}

Nombra una y di qué necesita:

{example}`,
  "tool.in": "`{tool}` en {title}",
  "tool.others": "y {count} más",
  "tool.empty": "{title} está conectado, pero no ofrece herramientas que pueda usar.",
  "tool.connected": `{title} está conectado, con {count, plural, one {una herramienta} other {# herramientas}}. Prueba una:

{example}`,

  "reminder.booked":
    "Anotado. **{when}** te escribiré sobre «{what}». Puedes pausarlo o eliminarlo en [Tus tareas programadas](/app/scheduled).",
  "reminder.only_open": "Solo me despierto mientras Orvane está abierto.",
  "reminder.moved": "Cambiado. **{when}** te escribiré sobre «{what}».",
  "reminder.off": "Cancelado. No te recordaré «{what}».",
  "reminder.where":
    "Todos tus recordatorios están en [Tus tareas programadas](/app/scheduled). Allí puedes pausarlos o eliminarlos.",
  "reminder.ask":
    "Elige cuándo, y te escribo. Los recordatorios que ya tienes están en [Tus tareas programadas](/app/scheduled).",
  "reminder.not_ahead": "Ese momento ya ha pasado, o no llega nunca. ¿Cuál ponemos?",
  "reminder.what": "Qué",
  "reminder.when": "Cuándo",
  "reminder.which_day": "Día",
  "reminder.other_time": "En otro momento",
  "reminder.not_at_all": "Nunca",
  "reminder.on_date": "En una fecha",
  "reminder.every_month": "Cada mes",
  "reminder.remind": "Recuérdamelo",
  "reminder.change": "Cambiar la hora",
  "reminder.is_full":
    "No lo he anotado: ya tienes {count} recordatorios y tareas, y aquí nadie puede tener más. Pausa o elimina alguno en [Tus tareas programadas](/app/scheduled) y vuelve a pedírmelo.",
  "reminder.due": "Es la hora: **{what}**.",
  "reminder.due_late": "Esto era para {when}: **{what}**.",
  "reminder.due_failed": "Es la hora: **{what}**. Ahora mismo no puedo hacer más.",
  "reminder.due_waiting":
    "Es la hora: **{what}**. No puedo acceder a mi modelo. Me ocuparé en cuanto responda.",
  "reminder.day_time": "{day} {time}",
  "reminder.date_time": "el {day} {time}",
};
