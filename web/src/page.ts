const sentence = document.getElementById("sentence")
if (sentence) sentence.textContent = "This book has no page yet."
