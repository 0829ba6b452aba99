document.body.textContent = "Restaurant terminal";
