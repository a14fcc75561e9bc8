const answer = await window.orvane?.query("auth.getBootstrap", {});
document.body.textContent = JSON.stringify(answer);

export {};
