document.title = 'office-error'
