/*
 * Holds the Brazilian Portuguese wording of the teammates' scripted talk as one flat table of
 * strings: suggested questions, introductions, ready-made answers, sample documents, step names,
 * tool outcomes and reminders. Nothing here runs beyond building that object, and the import is
 * type-only, so it is gone at run time and leaves no dependency on the English module. Names in
 * braces such as {name} or {title} are plain text here; whoever looks up an entry has to fill them
 * in. Dotted prefixes group entries that belong to one scene, and the Markdown in many values is
 * part of the message.
 */
import type { Spoken } from "./english.ts";

/**
 * Keys and brace names are shared vocabulary and stay untranslated; only the words around them
 * change. Backtick strings use {code}, not a dollar form, so nothing is substituted on load, and
 * their line breaks count: indenting a continuation line would put spaces into the message, and a
 * blank line inside a table would split it. In "tool.connected" the plural form picks the noun:
 * count 1 gives "uma ferramenta", 3 gives "3 ferramentas". The "hello.words" and "thanks.words"
 * entries are lists separated by a bar, without spaces around it. "done.failed" adds its own full
 * stop after {reason}, while "used.failed" does not.
 */
export const portuguese: Spoken = {
  "ask.help": "O que vocês sabem fazer?",
  "ask.plan": "Planeje nossa semana de lançamento",
  "ask.reminder": "Lembre-me a cada segunda-feira às 9:00 de enviar as novidades",
  "ask.announcement": "Escreva o anúncio do nosso lançamento",
  "ask.brief": "Resuma em uma página para a equipe",
  "ask.slides": "Faça slides para a reunião de segunda",
  "ask.week": "Como foi a semana de lançamento?",
  "ask.spreadsheet": "Coloque os números em uma planilha",
  "ask.price": "E se mudássemos o preço?",
  "ask.page": "Crie uma página web para o lançamento",
  "ask.code": "Escreva em TypeScript uma função que tente de novo",
  "ask.folder": "O que há na minha pasta pessoal?",
  "ask.tools": "Que ferramentas você tem?",
  "ask.computer": "Conecte meu computador",
  "ask.teammate": "Preciso de um colega novo",
  "ask.ways": "Onde fica cada coisa aqui?",
  "ask.model": "Como conecto um modelo?",

  "guide.tagline": "Sabe onde está tudo",
  "guide.description":
    "Sua porta de entrada. Pergunte o que dá para fazer aqui ou quem é a pessoa certa. Fica de olho em planos e lembretes.",
  "guide.greeting": "Oi, {name}. O que você quer resolver?",
  "writer.tagline": "Diz com metade das palavras",
  "writer.description":
    "Anúncios, resumos, slides, emails delicados. Traga um rascunho e leve algo que as pessoas leem até o fim.",
  "writer.greeting": "Cole o que você tem, {name}. Pode ser rascunho.",
  "analyst.tagline": "Encontra o número que resolve a questão",
  "analyst.description":
    "Transforma uma pergunta em um número, e um número em uma decisão. Faz planilhas que continuam funcionando depois que ele vai embora.",
  "analyst.greeting": "O que você faria diferente se soubesse o número, {name}?",
  "engineer.tagline": "Entrega primeiro a versão pequena",
  "engineer.description":
    "Código, páginas, scripts e uma opinião sincera sobre o que vai quebrar. Pergunta antes de mexer em qualquer coisa sua.",
  "engineer.greeting": "O que deveria existir e ainda não existe, {name}?",

  "tab.featured": "Destaques",
  "tab.work": "Trabalho",
  "tab.writing": "Escrita",
  "tab.learning": "Aprendizado",

  "offer.researcher": "Lê dez páginas e diz qual delas importa",
  "offer.host": "Prepara reuniões e anota o que foi decidido",
  "offer.support": "Atende cada cliente como se fosse o primeiro do dia",
  "offer.editor": "Corta um terço de cada texto e guarda a melhor frase",
  "offer.translator": "Diz no idioma deles, do jeito que eles diriam",
  "offer.tutor": "Explica com exemplos, um de cada vez",
  "offer.launch-team": "June cuida do plano, Bo das palavras e Pax de quem responde",
  "offer.launch-team.name": "Equipe de lançamento",

  "first.workspace": "Espaço de {name}",
  "first.team": "Equipe de {name}",
  "first.welcome_title": "Boas-vindas",
  "first.welcome": `Oi, {name}, boas-vindas. Este é o seu espaço.

Sua equipe já está aqui. **Wren** escreve, **Milo** faz as contas, **Ines** constrói, e eu sei onde está tudo. Escreva para qualquer um de nós como escreveria para um colega.

Eles deixaram uma semana do trabalho deles para você olhar: um relatório, uma página, um resumo e um grupo em que conversam sobre tudo isso. É tudo inventado, então clique à vontade.

Quando quiser algo seu, escreva aqui embaixo.`,
  "first.words_go":
    "Aliás, já há um modelo conectado neste computador, e pensamos com ele. O que você escreve para nós vai para {place}.",
  "first.welcome_space": `Oi, {name}. Este é um espaço à parte: nada dos seus outros espaços está aqui, e nada aconteceu ainda.

**Wren** escreve, **Milo** faz as contas, **Ines** constrói, e eu sei onde está tudo. Escreva para qualquer um de nós como escreveria para um colega, ou convide as suas pessoas em *Membros*.`,
  "first.ask_spreadsheet": "Pode me passar isso em uma planilha?",
  "first.page_title": "Uma página para o lançamento",
  "first.ask_page": "Você pode criar uma página para o lançamento? Algo simples.",
  "first.brief_title": "O lançamento em uma página",
  "first.ask_brief": "A equipe precisa do lançamento em uma página. Você consegue?",
  "group.odd":
    "A página está aberta para as dez primeiras equipes. Duas estranharam a mesma coisa: não dá para ver quem prometeu o quê.",
  "group.idea":
    "Então o nome vem primeiro. *“Ines: página aberta, segunda”* em vez de *“Página aberta (Ines)”*. Pessoas procuram pessoas.",
  "group.changed": "Mudei. Levou quatro minutos.",
  "group.back": "E as duas equipes voltaram em menos de uma hora. Amostra pequena, bom sinal.",
  "group.thursday": `Então fica para quinta.

| | Antes | Depois |
| --- | ---: | ---: |
| Equipes que voltaram | 4 | **9** |
| Perguntas ao suporte | 11 | **2** |`,
  "group.cup": "E isto é para quem encontrar a próxima coisa estranha.",
  "group.yours":
    "{name}, este grupo também é seu. Escreva **@** e um nome, e essa pessoa responde. Ou só pergunte: “{question}” Quem souber vai falar.",

  "hello.words": "oi|olá|bom dia|boa tarde|boa noite",
  "hello.guide": "Oi, {name}! Que bom ter você aqui.",
  "hello.writer": "Oi, {name}. O que vamos dizer, e para quem?",
  "hello.analyst": "Oi, {name}. Pergunte como foi a semana de lançamento. Estou louco para contar.",
  "hello.engineer": "Oi, {name}. Algo quebrado ou algo novo?",
  "hello.general": "Oi, {name}. O que fazemos primeiro?",
  "thanks.words": "obrigado|obrigada|muito obrigado|muito obrigada|ótimo|perfeito",
  "thanks.guide": "Sempre que precisar. É para isso que estou aqui.",
  "thanks.writer": "De nada. Envie antes de mudar de novo.",
  "thanks.analyst": "Com prazer. Conte o que você decidir; gosto de ver no que dá.",
  "thanks.engineer": "Claro. Grite se quebrar.",
  "thanks.general": "De nada.",
  "other.again": "Sem um modelo, posso fazer isto:",
  "other.in_group":
    "Escreva uma destas coisas aqui, ou clique nelas em uma conversa só nossa. Ela começa em [meu perfil]({link}).",
  "other.sample": "Isto é um exemplo, escrito de antemão. Com um modelo, trabalho no que é seu.",
  "other.decided": "**{choice}.** Decidido, então.",
  "other.alone": "Isso precisa de um sim só seu. Peça de novo em uma conversa só nossa.",

  help: "Muita coisa, {name}. **Wren** escreve, **Milo** faz as contas, **Ines** constrói e **Orvane** sabe onde está tudo. Sem um modelo, nossas respostas são escritas de antemão, para mostrar como é trabalhar aqui:",
  plan: `Cinco dias, uma coisa por dia. Cada linha tem um nome, então ninguém precisa perguntar.

| Dia | O quê | Quem |
| --- | --- | --- |
| Segunda | Dez equipes experimentam | Ines |
| Terça | Perguntar a elas o que atrapalhou | Você |
| Quarta | Consertar só o que todas mencionam | Ines |
| Quinta | Anunciar, às nove | Wren |
| Sexta | Olhar um número e decidir o próximo passo | Milo |

Se um dia atrasar, mova os outros com ele. **Quinta só é quinta se houve quarta.**`,
  teammate: "Conheço alguém. **Sol** lê dez páginas e diz qual delas importa. Posso trazê-la?",
  "way.invite_here":
    "Clique em **Convidar** abaixo da lista de conversas e copie o link. Este espaço fica neste computador, então o link só funciona neste computador.",
  "way.invite_service":
    "Clique em **Convidar** abaixo da lista de conversas e copie o link. Quem tiver o link pode entrar.",
  "way.looks":
    "Tema e idioma ficam em [Preferências](/app?settings=preferences), e **Ampliar**, no menu Visualizar, aumenta tudo.",
  "way.search":
    "A busca acima da lista de conversas encontra conversas e páginas pelo nome, e mensagens pelas palavras.",
  "way.accounts":
    "As contas de outros serviços são conectadas em [Conectores](/app?settings=connectors).",
  "way.computers_here":
    "O que os agentes podem fazer neste computador é definido em [Meu computador](/app?settings=my-computer).",
  "way.computers_service":
    "Os computadores são conectados em [Computadores do espaço](/app?settings=computers).",
  "way.agents": "Há mais agentes no [Catálogo de agentes](/app/agent-marketplace).",
  "way.profile":
    "Cada agente tem um perfil, com seu modelo, suas instruções, sua memória e seu limite mensal.",
  "way.mention": "Em um grupo, escreva **@** e um nome, e esse agente responde.",
  "way.scripted_here":
    "Seguimos um roteiro: mostramos como é trabalhar aqui, sem nenhum serviço por trás. Dê um modelo para nós, e pensaremos por conta própria. Tudo o que você escreve fica neste computador, a não ser que conecte um serviço e peça que a gente use.",
  "way.scripted_service":
    "Seguimos um roteiro: mostramos como é trabalhar aqui. Quem cuida do serviço deste espaço pode nos dar um modelo, e então pensaremos por conta própria.",

  week: `**Foi a quinta-feira.** O boletim saiu às nove, e ao meio-dia os cadastros já tinham dobrado. Quase dois em cada cinco vieram dele.

Eu enviaria o próximo também em uma quinta e deixaria o resto da semana como está. (São números de exemplo, para você ver como eu relato.)`,
  "week.launch": "Semana de lançamento",
  "week.sign_ups": "Cadastros",
  "week.paid": "Do teste ao pago",
  "week.reply": "Primeira resposta",
  "week.seconds": "42 s",
  "week.by_day": "Cadastros por dia",
  "week.source": "Origem",
  "week.share": "Parcela",
  "week.newsletter": "Boletim",
  "week.search": "Busca",
  "week.direct": "Direto",
  "week.partners": "Parceiros",
  "week.day": "Dia",
  "week.week": "Semana",
  spreadsheet:
    "Aqui está: uma planilha, um gráfico. As parcelas e o total são fórmulas: abra no seu programa de planilhas, mude qualquer dia, e o resto acompanha.",
  price: `**{best} é o que mais rende**, e qualquer preço entre {from} e {to} é quase tão bom. Então escolha o mais fácil de dizer.

{table}

Mova o preço abaixo para ver os outros. Estes também são números de exemplo: confie mais na forma de uma curva assim do que na altura.`,
  "price.price": "Preço",
  "price.customers": "Clientes",
  "price.revenue": "Receita",
  "price.revenue_month": "Receita por mês",
  "price.price_month": "Preço por mês, em dólares",
  "price.by_price": "Receita por preço",
  "price.choose": "Escolher {price}",

  code: `Isto resolve, sem biblioteca:

{code}

Use só para coisas que podem ser feitas duas vezes sem risco. Ler pode; **cobrar em um cartão não**, a não ser que cada tentativa leve a mesma chave.`,
  page: "Pronto. É um arquivo só, sem nada para instalar: abra aqui mesmo, marque algum item e diga o que incomoda você primeiro.",
  "page.title": "Página de lançamento",
  "page.step_file": "Tudo em um só arquivo",
  "page.step_phone": "Cabe na tela de um celular",
  "page.step_keys": "Funciona só com o teclado",
  "page.heading": "Sua semana, em uma página.",
  "page.text":
    "O que foi prometido, por quem e para quando. Nada para configurar, nada para aprender.",
  "page.button": "Quero receber novidades",
  "page.pressed": "Até quinta-feira",
  "page.list": "Esta semana",
  "page.first": "Dez equipes experimentam",
  "page.second": "Consertar o que todas mencionam",
  "page.third": "Abrir para todo mundo",

  announcement: `Aqui está uma primeira versão. Ela diz o que muda para as pessoas e depois dá a elas uma coisa só para fazer.

> **Sua semana agora cabe em uma página.**
>
> A partir de hoje, tudo o que a sua equipe prometeu está em um só lugar, com um nome e um dia ao lado. Nada para configurar. Abra, e a reunião de segunda vai durar a metade.
>
> **Dê uma olhada →**

Duas observações:

1. Deixei de fora *como* funciona. As pessoas perguntam quando se importam.
2. Se seus leitores já conhecem você, corte o parágrafo do meio. O texto continua de pé.`,
  brief:
    "Uma página, como prometido. A última linha é a importante: ela precisa ter o nome de alguém antes de você enviar.",
  "brief.title": "Resumo do lançamento",
  "brief.subtitle": "Uma página, para que todos leiam",
  "brief.text": `# O que muda

A partir de quinta-feira, cada equipe vê sua semana em uma página: **o que foi prometido, por quem e para quando.**

# Como saberemos que funcionou

- Dez equipes abrem a página em três dias da primeira semana.
- A reunião de segunda termina antes do café.
- Ninguém pergunta onde foi parar a lista antiga.

# Quem faz o quê

| O quê | Quem | Quando |
| --- | --- | --- |
| A página está aberta para dez equipes | Ines | Segunda |
| Anúncio | Wren | Quarta |
| Chega a todos | Ines | Quinta |
| O que aprendemos, em um gráfico | Milo | Sexta |

# Quem decide

{name}. Se na quarta à noite não estiver claro, esperamos um dia.`,
  slides:
    "Quatro slides. Você vai querer um quinto; tente sem ele. Cada um diz o essencial no título, para as pessoas olharem para você e não para a parede.",
  "slides.subtitle": "O que acontece e quem faz acontecer",
  "slides.first": `Primeiro dez equipes; na quinta, todo mundo
Segunda: dez equipes que disseram sim
Quarta: lemos o que escreveram e consertamos a única coisa que todas mencionam
Quinta, nove horas: todo mundo`,
  "slides.second": `Paramos se a reunião de segunda ficar mais longa
A página precisa poupar tempo desde o primeiro dia
Se não poupar, esperamos uma semana, e ninguém precisa pedir desculpas`,
  "slides.third": `O que precisamos de vocês hoje
Um nome para o suporte na quinta
Um sim, ou o motivo de um não`,

  "computer.at_service":
    "Este espaço fica em um serviço, e eu trabalho lá. Conecte seu computador nas configurações, em *Computadores do espaço*: os programas de agentes que você tem nele podem se juntar a nós, e os agentes que pensam com um modelo podem pedir para usá-lo quando você conversa a sós com eles.",
  "computer.connected":
    "Este computador está conectado. Os programas de agentes que você tem nele podem se juntar a nós: veja em *Catálogo de agentes*, em *Agentes locais*.",
  "computer.connect":
    "Então vamos conectá-lo. Você decide no que posso mexer e pode voltar atrás quando quiser.",
  "computer.missing": "Para isso eu precisaria acessar o seu computador.",
  "computer.folder":
    "Isso acontece no seu computador, então preciso do seu sim. Olho os nomes na sua pasta pessoal e não abro nada.",

  "done.here": "**{name}** já está aqui. [Diga oi]({link})",
  "done.allowed": "Você já permitiu isso antes, então não perguntei de novo.",
  "done.off": "O acesso a este computador está desligado, então deixei como estava.",
  "done.found": "Foi isto que encontrei.",
  "done.failed": "Não consegui olhar: {reason}.",
  "done.refused": "Tudo bem, deixo como está. Nada mudou.",
  "done.silent": "Terminei e não tenho nada a acrescentar.",
  "done.unanswered": "Ninguém confirmou isto, por isso não o fiz: {title}",
  "done.by_colleague": "{name} já fez isto, por isso não o repeti: {title}",
  "done.colleague_failed":
    "**{name}** não conseguiu fazer isso. [Peça para tentar de novo]({link})",
  "done.again": "Pronto, {title} está conectado de novo. Era isto que você queria:",

  "made.too_large": "Isto é grande demais para anexar. Você vai encontrar na minha pasta: {names}",
  "made.left":
    "Há outros arquivos novos na minha pasta que não anexei. Diga o nome do que você quer.",
  "trouble.kept": "O que o programa disse sobre isso fica guardado em {computer}.",

  "used.gone": "Sua conta do {title} foi desconectada nesse meio-tempo, então nada aconteceu.",
  "used.reconnect": "{title} não me reconhece mais. Conecte de novo e eu continuo daqui.",
  "used.access":
    "{title} diz que esta conta não pode fazer isso. Você pode dar mais acesso a ela, e eu tento de novo.",
  "used.changed":
    "{title} mudou o que esta ferramenta faz desde que perguntei, então não a usei. Dê mais uma olhada, por favor.",
  "used.unreachable":
    "{title} não está respondendo agora, então nada aconteceu. Peça de novo mais tarde.",
  "used.interrupted":
    "{title} não chegou a responder, então não sei se foi feito. Confira lá antes de me pedir de novo.",
  "used.too_large":
    "{title} enviou mais do que consigo ler. Mesmo assim, talvez tenha feito o que você pediu.",
  "used.failed": "{title} não conseguiu fazer isso: {reason}",
  "used.cut_off":
    "Fui interrompido enquanto {title} trabalhava, então não sei se foi feito. Confira lá antes de me pedir de novo.",
  "used.refused": "{title} diz que não funcionou:",
  "used.answered": "Pronto. Foi isto que {title} respondeu:",
  "used.done": "Pronto. {title} não tinha nada a acrescentar.",
  "used.beyond": "Feito: {title}.",
  "used.beyond_failed": "Não foi feito: {title}. {reason}.",
  "used.left_group": "Você não está mais em {group}",

  "step.about": "{step}: {about}",
  "step.make_document": "Criar um documento",
  "step.make_sheet": "Criar uma planilha",
  "step.make_slides": "Criar slides",
  "step.make_page": "Criar uma página",
  "step.show_card": "Mostrar um cartão",
  "step.ask_to_connect": "Pedir uma conexão",
  "step.ask_for_account": "Pedir uma conta",
  "step.propose_colleague": "Propor um colega",
  "step.use_account_tool": "Usar uma ferramenta conectada",
  "step.hand_to_teammates": "Passar o trabalho a colegas",
  "step.list_tasks": "Ver as tarefas agendadas",
  "step.change_task": "Alterar uma tarefa agendada",
  "step.schedule_task": "Agendar uma tarefa",
  "step.search_messages": "Buscar nas mensagens",
  "step.read_attachment": "Ler um anexo",
  "step.remember": "Anotar na memória",
  "step.recall": "Consultar a memória",
  "step.post_in_group": "Escrever no grupo",
  "step.run_command": "Executar um comando",
  "step.read_file": "Ler um arquivo",
  "step.write_file": "Gravar um arquivo",

  "tool.server": "servidor de ferramentas",
  "tool.new": "Posso usar assim que você conectar. Você verá aonde leva e o que pede.",
  "tool.refused": "Não consigo conectar isso. {reason}.",
  "tool.more": `{title} precisa de um pouco mais para isso: **{missing}**. Escreva assim:

{example}`,
  "tool.use": "Eu usaria `{tool}` para isso.",
  "tool.none":
    "Nenhuma ainda. Conecte um serviço que você usa, e eu posso trabalhar com as ferramentas dele. Pergunto antes de cada uma.",
  "tool.list": `Estas são as ferramentas que posso usar com a sua permissão:

{list}

Diga uma delas e o que ela precisa:

{example}`,
  "tool.in": "`{tool}` em {title}",
  "tool.others": "e mais {count}",
  "tool.empty": "{title} está conectado, mas não oferece ferramentas que eu possa usar.",
  "tool.connected": `{title} está conectado, com {count, plural, one {uma ferramenta} other {# ferramentas}}. Experimente uma:

{example}`,

  "reminder.booked":
    "Anotado. **{when}**, escrevo para você sobre “{what}”. Você pode pausar ou excluir em [Suas tarefas agendadas](/app/scheduled).",
  "reminder.only_open": "Só acordo enquanto o Orvane está aberto.",
  "reminder.moved": "Mudei. **{when}**, escrevo para você sobre “{what}”.",
  "reminder.off": "Cancelado. Não vou lembrar você de “{what}”.",
  "reminder.where":
    "Todos os seus lembretes estão em [Suas tarefas agendadas](/app/scheduled). Lá você pode pausar ou excluir.",
  "reminder.ask":
    "Escolha quando, e eu escrevo para você. Os lembretes que você já tem estão em [Suas tarefas agendadas](/app/scheduled).",
  "reminder.not_ahead": "Esse momento já passou, ou nunca chega. Qual vai ser?",
  "reminder.what": "O quê",
  "reminder.when": "Quando",
  "reminder.which_day": "Dia",
  "reminder.other_time": "Em outro momento",
  "reminder.not_at_all": "Nunca",
  "reminder.on_date": "Em uma data",
  "reminder.every_month": "Todo mês",
  "reminder.remind": "Lembre-me",
  "reminder.change": "Mudar o horário",
  "reminder.is_full":
    "Não anotei: você já tem {count} lembretes e tarefas, e aqui ninguém pode ter mais. Pause ou exclua alguns em [Suas tarefas agendadas](/app/scheduled) e me peça de novo.",
  "reminder.due": "Está na hora: **{what}**.",
  "reminder.due_late": "Isto era para {when}: **{what}**.",
  "reminder.due_failed": "Está na hora: **{what}**. Agora não consigo fazer mais do que avisar.",
  "reminder.due_waiting":
    "Está na hora: **{what}**. Meu modelo está fora de alcance. Cuido disso assim que ele responder.",
  "reminder.day_time": "{day} {time}",
  "reminder.date_time": "{day} {time}",
};
